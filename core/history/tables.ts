export const historyTables = `
  CREATE TABLE visit (
    id INTEGER PRIMARY KEY AUTOINCREMENT, -- never given twice: navigation entries refer to it
    url TEXT NOT NULL,
    title TEXT NOT NULL DEFAULT '',
    visited_at_ms INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX visit_by_time ON visit (visited_at_ms);
`
