export const preferenceTables = `
  CREATE TABLE preference (
    name TEXT PRIMARY KEY,
    value TEXT NOT NULL -- as JSON
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE site_setting (
    origin TEXT PRIMARY KEY,
    desktop INTEGER, -- 0, 1 or none: follow the browser-wide choice
    camera TEXT NOT NULL DEFAULT 'ask',
    microphone TEXT NOT NULL DEFAULT 'ask',
    location TEXT NOT NULL DEFAULT 'ask'
  ) STRICT, WITHOUT ROWID;
`
