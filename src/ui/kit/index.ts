/** Everything that screens share. Modules import from here. */
export { ActionButton, act, type Outcome, outcomeOf, useBusy } from './act.tsx';
export { classifyAttachment } from './attachment-types.ts';
export { AttachmentsPanel, type AttachmentsProps } from './attachments.tsx';
export { type Autosaved, useAutosave } from './autosave.ts';
export { type ImportCounts, sendInBatches } from './batches.ts';
export {
  Badge,
  Banner,
  Card,
  DefaultChip,
  Details,
  type Empty,
  EmptyState,
  type Figure,
  Figures,
  figure,
  StatCard,
  StatusBadge,
  Tick,
} from './cards.tsx';
export { Chart, type ChartProps, type Series } from './chart.tsx';
export { band, type Choices, choices, type Option, option, type Tone } from './choices.ts';
export { copyToClipboard } from './clipboard.ts';
export { Combobox } from './combobox.tsx';
export { type CompanyRecord, fillFromCompany } from './companies.ts';
export { confirm, type Question } from './confirm.tsx';
export { showDialog } from './dialog.tsx';
export { Disclaimer, disclaimerText, type Topic } from './disclaimers.tsx';
export { DocumentUpload, type DocumentUploadProps } from './document-upload.tsx';
export * from './documents.ts';
export * from './export.tsx';
export * from './fields.tsx';
export * from './files.tsx';
export * from './form.tsx';
export { aboveZero, formatCurrency, orDash } from './formats.ts';
export { ImportPreview, type RowError } from './import-preview.tsx';
export { Input, NumberInput, SearchField, Select, Textarea } from './inputs.tsx';
export { CompanySetupBanner, ComplianceBar, RulesUpdatedBanner } from './jurisdiction-banners.tsx';
export { LegalDocViewer } from './legal.tsx';
export type { Action, Look, Paper, RecordColumn, RecordList } from './look.ts';
export { SimpleMarkdown } from './markdown.tsx';
export { matchOptions, mergeCustomOptions } from './match.ts';
export { isTyping, Modal, Overlay, Popover, useKeys } from './overlay.tsx';
export { AddressAutocomplete, CompanyCombobox, type Place, ScopeCombobox } from './pickers.tsx';
export { devicePosition, type Position } from './position.ts';
export { readAgain, useRead, useReads } from './read.ts';
export { readNumber } from './read-number.ts';
export { type Facts, type RowOf, type Source, useRecords } from './records.ts';
export { register } from './register.tsx';
export { Switch } from './register-parts.tsx';
export { replaceCost } from './replace-cost.ts';
export { type Formula, FormulaPanel, report } from './report.tsx';
export { Heading, type Register, recordScreen, type Tab } from './screen.tsx';
export { SettingsHelpBox, settingsForm } from './settings-form.tsx';
export { StarRating } from './stars.tsx';
export { InlineStatusSelect } from './status-select.tsx';
export { stored, useStored } from './stored.ts';
export { type Project, type Settings, Shown, surroundings, useMayWrite, useSurroundings } from './surroundings.ts';
export { type Column, groupRows, Table } from './table.tsx';
export { toast } from './toast.tsx';
export { type Sheet, saveWorkbook } from './workbook.ts';
