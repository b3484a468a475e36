/**
 * The catalog is what the person wants, also of extensions that are not here; `extension` is what lies on this device.
 * Kept is what the browser remembers for an extension, such as its alarms: the engine forgets them at its end.
 */
export const extensionTables = `
  CREATE TABLE extension_catalog (
    position INTEGER PRIMARY KEY,
    engine TEXT NOT NULL,
    id TEXT NOT NULL,
    name TEXT NOT NULL,
    source_url TEXT,
    enabled INTEGER NOT NULL,
    private_browsing INTEGER NOT NULL,
    installed INTEGER NOT NULL,
    granted_permissions TEXT NOT NULL, -- JSON
    UNIQUE (engine, id)
  ) STRICT;
  CREATE TABLE extension (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    version TEXT NOT NULL,
    key TEXT NOT NULL, -- public, in base64: the engine makes the id out of it
    folder TEXT NOT NULL,
    manifest TEXT NOT NULL, -- JSON, as its maker has written it
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    icon BLOB NOT NULL,
    enabled INTEGER NOT NULL,
    private_browsing INTEGER NOT NULL,
    permissions TEXT NOT NULL, -- JSON
    origins TEXT NOT NULL -- JSON
  ) STRICT;
  CREATE TABLE extension_kept (
    extension_id TEXT NOT NULL REFERENCES extension (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    value TEXT NOT NULL, -- JSON
    PRIMARY KEY (extension_id, name)
  ) STRICT, WITHOUT ROWID;
`
