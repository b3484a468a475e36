/** Whatever opens something is kept only as a hash. All times are in milliseconds. */
export const accountTables = `
  CREATE TABLE account (
    id INTEGER PRIMARY KEY AUTOINCREMENT, -- never given twice: other services know accounts by it
    email TEXT UNIQUE,
    password TEXT,
    created_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE session (
    id INTEGER PRIMARY KEY,
    key_hash TEXT NOT NULL UNIQUE,
    account_id INTEGER NOT NULL REFERENCES account ON DELETE CASCADE,
    created_at INTEGER NOT NULL,
    used_at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX session_by_account ON session (account_id);

  CREATE TABLE identity (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    account_id INTEGER NOT NULL REFERENCES account ON DELETE CASCADE,
    provider TEXT NOT NULL,
    subject TEXT NOT NULL, -- what the provider calls the person
    linked_at INTEGER NOT NULL,
    used_at INTEGER,
    UNIQUE (provider, subject)
  ) STRICT;
  CREATE INDEX identity_by_account ON identity (account_id);

  CREATE TABLE flow (
    id INTEGER PRIMARY KEY,
    key_hash TEXT NOT NULL UNIQUE,
    type TEXT NOT NULL,
    phase TEXT NOT NULL,
    revision INTEGER NOT NULL DEFAULT 1,
    expires_at INTEGER NOT NULL,
    email TEXT,
    account_id INTEGER REFERENCES account ON DELETE CASCADE, -- whose the flow is, once that is proved
    session_id INTEGER REFERENCES session ON DELETE SET NULL, -- the one that has begun it
    phase_before_mail TEXT, -- where the flow goes back to if no code can be sent
    code_hash TEXT, -- none where nobody has been sent a code: none is right then
    tries_left INTEGER NOT NULL DEFAULT 0,
    resend_at INTEGER,
    failure TEXT, -- why the last code could not be sent
    provider TEXT, -- what is linked to the account at the end
    subject TEXT
  ) STRICT;
  CREATE INDEX flow_by_account ON flow (account_id);

  CREATE TABLE flow_request (
    flow_id INTEGER NOT NULL REFERENCES flow ON DELETE CASCADE,
    request_id TEXT NOT NULL,
    failure TEXT, -- what it was refused with
    PRIMARY KEY (flow_id, request_id)
  ) STRICT, WITHOUT ROWID;

  -- What is counted, so that a restart lifts no limit.
  CREATE TABLE attempt (
    kind TEXT NOT NULL,
    subject TEXT NOT NULL,
    at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX attempt_by_subject ON attempt (kind, subject, at);
`

/** A device that was signed in before keeps a share of tries of its own, whatever strangers do. */
export const knownDevices = `
  CREATE TABLE device (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    key_hash TEXT NOT NULL UNIQUE, -- of its session, also after that has ended
    account_id INTEGER NOT NULL REFERENCES account ON DELETE CASCADE,
    used_at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX device_by_account ON device (account_id);
  INSERT INTO device (key_hash, account_id, used_at) SELECT key_hash, account_id, used_at FROM session;
  ALTER TABLE flow ADD COLUMN device_id INTEGER REFERENCES device ON DELETE SET NULL;

  DROP TABLE attempt;
  CREATE TABLE attempt (
    kind TEXT NOT NULL,
    email TEXT, -- what it was about
    source TEXT NOT NULL, -- who called, or which device
    at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX attempt_by_email ON attempt (email, kind, at);
  CREATE INDEX attempt_by_source ON attempt (source, kind, at);
`

/** How long the last mails took: also right after a start, nobody can tell who gets one. */
export const mailTimes = `
  CREATE TABLE mail_time (id INTEGER PRIMARY KEY AUTOINCREMENT, took_ms INTEGER NOT NULL) STRICT;
`
