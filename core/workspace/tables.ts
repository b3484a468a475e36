/** Ids are never given twice: the window may still hold something under the id of a tab that has gone. */
export const workspaceTables = `
  CREATE TABLE browser_window (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    type TEXT NOT NULL,
    name TEXT NOT NULL,
    focus_order INTEGER NOT NULL DEFAULT 0, -- the greatest is the window in front; 0 was never there
    active_tab_id INTEGER
  ) STRICT;

  CREATE TABLE tab (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    window_id INTEGER NOT NULL REFERENCES browser_window ON DELETE CASCADE,
    position INTEGER NOT NULL,
    opener_id INTEGER,
    created_at_ms INTEGER NOT NULL,
    last_active_at_ms INTEGER NOT NULL,
    history_index INTEGER, -- of the entry that the tab shows
    thumbnail_at_ms INTEGER,
    page_state_meta TEXT -- as JSON
  ) STRICT;
  CREATE INDEX tab_by_place ON tab (window_id, position);

  CREATE TABLE navigation_entry (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    tab_id INTEGER NOT NULL REFERENCES tab ON DELETE CASCADE,
    history_index INTEGER NOT NULL,
    url TEXT NOT NULL,
    title TEXT,
    visited_at_ms INTEGER NOT NULL,
    visit_id INTEGER, -- in the browsing history, which may have lost it since
    UNIQUE (tab_id, history_index)
  ) STRICT;

  -- Bytes lie apart, so that reading all tabs at the start does not touch them.
  CREATE TABLE tab_thumbnail (
    tab_id INTEGER PRIMARY KEY REFERENCES tab ON DELETE CASCADE,
    image BLOB NOT NULL
  ) STRICT;
  CREATE TABLE tab_page_state (
    tab_id INTEGER PRIMARY KEY REFERENCES tab ON DELETE CASCADE,
    state BLOB NOT NULL
  ) STRICT;
`

/** What web pages keep for their tab alone. */
export const keptSessionTable = `
  CREATE TABLE tab_session (
    tab_id INTEGER NOT NULL REFERENCES tab ON DELETE CASCADE,
    origin TEXT NOT NULL,
    items TEXT NOT NULL, -- JSON
    stored_at_ms INTEGER NOT NULL,
    PRIMARY KEY (tab_id, origin)
  ) STRICT;
`

/** Pages that have answered to a form. */
export const keptAnswerTable = `
  CREATE TABLE tab_answer (
    entry_id INTEGER PRIMARY KEY REFERENCES navigation_entry ON DELETE CASCADE,
    answer TEXT NOT NULL, -- JSON
    stored_at_ms INTEGER NOT NULL
  ) STRICT;
`

export const deviceTabFields = { tabs: ['name', 'told_at_ms', 'tabs'] }
export const tabIconFields = { image: ['image'] }

/** The open tabs of all devices of an account, as each has told them with its last run. */
export const deviceTabTables = `
  CREATE TABLE device_tabs (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    told_at_ms INTEGER NOT NULL,
    tabs TEXT NOT NULL -- JSON
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE device_tab_icon (
    id TEXT PRIMARY KEY,
    image TEXT NOT NULL -- in base64
  ) STRICT, WITHOUT ROWID;
`
