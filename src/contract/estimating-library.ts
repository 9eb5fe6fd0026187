import type { Row } from '../schema/tables.ts';
import type { TreeToSave } from './estimate-tree.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export type LibraryRate = Row<'component_library'>;

export interface LibraryCategory {
  category: string;
  /** Its rates, with or without a scope. */
  count: number;
  scopes: string[];
}

export type TradeTemplate = Row<'trade_templates'> & { assemblies: Row<'template_assemblies'>[]; components: Row<'template_components'>[] };

/** A whole estimate as a template: its rows as the editor held them, and its markups. */
export type SheetTemplateData = Omit<TreeToSave, 'estimate'> & Pick<Saved<'estimates'>, 'overhead_pct' | 'profit_pct' | 'contingency_pct'>;

/** What estimates are made from: templates, rates, units, terms, markups and on-screen takeoffs. */
export const estimatingLibrary = {
  ...records('trade_templates', { list: 'listTradeTemplates', remove: 'deleteTradeTemplate', order: 'trade_name, template_name' }),
  getTradeTemplate: read<(id: Id) => TradeTemplate | null>(),
  saveTradeTemplate:
    write<
      (template: {
        template: Saved<'trade_templates'>;
        assemblies: (Saved<'template_assemblies'> & { client_id?: string })[];
        components: (Saved<'template_components'> & { client_assembly_id?: string | null })[];
      }) => { id: Id }
    >(),
  setDefaultTemplate: write<(template: { id: Id; trade_name: string }) => { id: Id }>(),

  listEstimateSheetTemplates:
    read<() => Pick<Row<'estimate_sheet_templates'>, 'id' | 'name' | 'description' | 'is_seeded' | 'created_at'>[]>(),
  getEstimateSheetTemplate: read<(id: Id) => (Row<'estimate_sheet_templates'> & { data: SheetTemplateData }) | null>(),
  saveEstimateSheetTemplate:
    write<(template: { name: string; description?: string; data: SheetTemplateData }) => { id: Id; name: string }>(),
  deleteEstimateSheetTemplate: write<(id: Id) => { id: Id } | { error: string }>(),
  listLibraryCategoryTree: read<() => LibraryCategory[]>(),
  listLibraryByCategory: read<(filter?: { category?: string; scope?: string; q?: string }) => LibraryRate[]>(),
  repairLibraryScopes: write<(options?: { force?: boolean }) => { updated: number; scanned: number }>(),
  ...records('component_library', { save: 'saveLibraryComponent', remove: 'deleteLibraryComponent' }),
  ...records('markup_presets', { list: 'listMarkupPresets', save: 'saveMarkupPreset', remove: 'deleteMarkupPreset', order: 'name' }),

  // No screen calls these.
  ...records('trade_templates', { list: 'listTemplatesForTrade', by: 'trade_name', order: '-is_default, template_name' }),
  updateEstimateSheetTemplate: write<(template: { id: Id; name: string; description?: string }) => { id: Id } | { error: string }>(),
  listComponentLibrary: read<(query?: string) => LibraryRate[]>(),
  listLibraryCategories: read<() => string[]>(),
  listLibraryScopes: read<() => string[]>(),
  deleteLibraryCategory: write<(category: string) => { deleted: number }>(),
  incrementLibraryUseCount: write<(id: Id) => { id: Id }>(),
  recordPriceHistory: write<(price: Saved<'component_price_history'>) => { id: Id }>(),
  ...records('component_price_history', {
    list: 'getPriceHistory',
    by: 'library_component_id',
    order: '-observed_date, -id',
    limit: 50,
  }),
  ...records('custom_units', { list: 'listUnits', save: 'saveUnit', remove: 'deleteUnit', order: 'type, unit' }),
  ...records('estimate_terms', { list: 'listTerms', save: 'saveTerms', remove: 'deleteTerms', order: '-is_default, name' }),
  ...records('wsib_class_rates', {
    list: 'getWsibClassRates',
    save: 'saveWsibClassRate',
    remove: 'deleteWsibClassRate',
    by: 'authority',
    order: 'trade_pattern',
    all: { order: 'authority, trade_pattern' },
  }),
  lookupWsibRate:
    read<
      (trade: {
        tradeName: string;
        authority?: string;
      }) => { rate_pct: number; class_code: string | null; source: string; pattern: string } | { rate_pct: null }
    >(),
  seedWsibDefaults: write<(authority?: string) => { inserted: number; authority: string } | { skipped: true; count: number }>(),
  ...records('takeoff_sessions', {
    list: 'takeoffListSessions',
    remove: 'takeoffDeleteSession',
    by: 'project_id',
    order: '-updated_at',
    parts: { takeoff_measurements: 'session_id', takeoff_page_scales: 'session_id' },
    channels: { list: 'takeoff:list-sessions', remove: 'takeoff:delete-session' },
  }),
  takeoffSaveSession: write<(session: Pick<Saved<'takeoff_sessions'>, 'id' | 'project_id' | 'name' | 'pdf_name'>) => { id: Id }>({
    channel: 'takeoff:save-session',
  }),
  ...records('takeoff_measurements', {
    list: 'takeoffGetMeasurements',
    save: 'takeoffSaveMeasurement',
    remove: 'takeoffDeleteMeasurement',
    by: 'session_id',
    order: 'created_at',
    channels: { list: 'takeoff:get-measurements', save: 'takeoff:save-measurement', remove: 'takeoff:delete-measurement' },
  }),
  ...records('takeoff_page_scales', {
    list: 'takeoffGetPageScales',
    by: 'session_id',
    channels: { list: 'takeoff:get-page-scales' },
  }),
  takeoffSavePageScale: write<(scale: { session_id: Id; page_num: number; px_per_ft: number }) => { ok: true }>({
    channel: 'takeoff:save-page-scale',
  }),
};
