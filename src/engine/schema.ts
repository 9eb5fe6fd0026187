/** The tables of a takeoff project's `data.sqlite` and of the global tile index. Run on every open. */
export const SCHEMA = `
create table if not exists te_projects (
  id integer primary key,
  name text not null,
  source_path text,
  source_hash text unique,
  total_pages integer not null default 0,
  bytes integer not null default 0,
  ingest_state text not null default 'pending',
  ingest_error text,
  updated_at text not null default (datetime('now'))
);

create table if not exists te_pages (
  id integer primary key,
  project_id integer not null,
  page_index integer not null,
  width_pt real not null,
  height_pt real not null,
  rotation integer not null default 0,
  state text not null default 'pending',
  state_err text,
  custom_name text,
  unique (project_id, page_index)
);

create table if not exists te_tile_levels (
  id integer primary key,
  page_id integer not null references te_pages (id) on delete cascade,
  lod integer not null,
  scale real not null,
  tile_px integer not null,
  cols integer not null,
  rows integer not null,
  page_px_w integer not null,
  page_px_h integer not null,
  unique (page_id, lod)
);

create table if not exists te_tiles (
  id integer primary key,
  level_id integer not null references te_tile_levels (id) on delete cascade,
  col integer not null,
  row integer not null,
  path text not null,
  bytes integer not null,
  hash text,
  unique (level_id, col, row)
);

create table if not exists te_calibration (
  page_id integer not null unique references te_pages (id) on delete cascade,
  units_per_foot real not null,
  unit_system text not null default 'ft',
  calibration_pts text,
  known_length real,
  set_at text not null default (datetime('now'))
);

-- Undo matches objects by id, so the id of a deleted object must never be given out again.
create table if not exists te_objects (
  id integer primary key autoincrement,
  page_id integer not null references te_pages (id) on delete cascade,
  kind text not null,
  condition_id text,
  layer_id text,
  points_json text not null default '[]',
  meta_json text,
  updated_at text not null default (datetime('now'))
);
create index if not exists idx_te_objects_page on te_objects (page_id);

create table if not exists te_tile_access (
  tile_id integer not null unique,
  last_used_at integer not null
);
`;
