/** The name of one of a row's columns. */
export type Key<Row> = keyof Row & string;
/** What a table cell or a field holds. */
export type Cell = string | number | null | undefined;
