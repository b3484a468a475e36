/** There is one session at most, and one flow. Keys are sealed; everything else may be known. */
export const accountTables = `
  CREATE TABLE account_session (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    service TEXT NOT NULL, -- the only place that may see its key
    sealed_key BLOB NOT NULL,
    ref TEXT NOT NULL,
    signed_in_at TEXT NOT NULL,
    account_id INTEGER NOT NULL,
    email TEXT
  ) STRICT;

  CREATE TABLE account_flow (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    service TEXT NOT NULL,
    sealed_key BLOB NOT NULL,
    flow_id TEXT NOT NULL,
    type TEXT NOT NULL,
    phase TEXT NOT NULL,
    revision INTEGER NOT NULL,
    email TEXT,
    email_fixed INTEGER NOT NULL,
    resend_at TEXT,
    expires_at TEXT NOT NULL
  ) STRICT;

  -- Sessions that have ended here, until their service has heard of it.
  CREATE TABLE account_farewell (
    id INTEGER PRIMARY KEY,
    service TEXT NOT NULL,
    sealed_key BLOB NOT NULL
  ) STRICT;
`

/** Proves to a service that somebody was signed in here before, also after they have signed out. */
export const accountDeviceTable = `
  CREATE TABLE account_device (
    service TEXT PRIMARY KEY,
    sealed_key BLOB NOT NULL
  ) STRICT, WITHOUT ROWID;
`
