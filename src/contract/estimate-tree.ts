import type { Row } from '../schema/tables.ts';
import type { Id } from './operation.ts';

/** An estimate as it is stored: its head with the four lists of its rows. */
export type StoredEstimate = Row<'estimates'> & {
  trades: Row<'estimate_trades'>[];
  assemblies: Row<'estimate_assemblies'>[];
  components: Row<'estimate_components'>[];
  oh_components: Row<'estimate_oh_components'>[];
};

/** The given ids are null until the row has been saved. */
type Unsaved<Stored, Ids extends keyof Stored> = Omit<Stored, Ids> & { [Key in Ids]: Id | null };

export type Estimate = Unsaved<Row<'estimates'>, 'id' | 'project_id'>;

// Stored ids change with every save, so rows in memory know each other by `client_id` alone.

/** A scope of work. */
export type Trade = Unsaved<Row<'estimate_trades'>, 'id' | 'estimate_id'> & { client_id: string };
export type Assembly = Unsaved<Row<'estimate_assemblies'>, 'id' | 'estimate_id' | 'trade_id'> & {
  client_id: string;
  client_trade_id: string | null;
};
/** A priced line. */
export type Component = Unsaved<Row<'estimate_components'>, 'id' | 'estimate_id' | 'assembly_id'> & {
  client_id: string;
  client_assembly_id: string | null;
};
export type OhComponent = Unsaved<Row<'estimate_oh_components'>, 'id' | 'estimate_id'> & { client_id: string };

/** An estimate in memory. The lists are flat and in no particular order: `sort_order` tells the order. */
export interface EstimateTree {
  estimate: Estimate;
  trades: Trade[];
  assemblies: Assembly[];
  components: Component[];
  oh_components: OhComponent[];
}

/** What a save takes. A field that is left out gets its column's default; a parent is named by client id, else by stored id. */
export interface TreeToSave {
  estimate: Partial<Estimate>;
  trades?: Partial<Trade>[];
  assemblies?: Partial<Assembly>[];
  components?: Partial<Component>[];
  oh_components?: Partial<OhComponent>[];
}
