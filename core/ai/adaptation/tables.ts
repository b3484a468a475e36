export const adaptationTables = `
  CREATE TABLE adaptation_version ( -- what an assistant has made for a site, one for each question
    host TEXT NOT NULL,
    number INTEGER NOT NULL,
    before INTEGER, -- the version that it was made from
    run_id TEXT, -- none for what the person has written
    styles TEXT NOT NULL,
    code TEXT NOT NULL,
    PRIMARY KEY (host, number)
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE adaptation_site ( -- what the person has saved: the script itself lies with the others
    host TEXT PRIMARY KEY,
    script_id TEXT NOT NULL,
    version INTEGER NOT NULL,
    digest TEXT NOT NULL -- of the script as it was saved: the person may have edited it since
  ) STRICT, WITHOUT ROWID;
  CREATE TABLE adaptation_session (
    id TEXT PRIMARY KEY,
    tab_id TEXT NOT NULL,
    host TEXT NOT NULL,
    page_url TEXT NOT NULL,
    thread_id TEXT,
    draft INTEGER, -- a version that is not saved
    shows TEXT NOT NULL, -- saved, draft or original
    used_at_ms INTEGER NOT NULL,
    UNIQUE (tab_id, host)
  ) STRICT;
  CREATE INDEX adaptation_session_by_thread ON adaptation_session (thread_id);
`

/** Where somebody has been is kept in their history alone. */
export const adaptationWithoutAddress = 'ALTER TABLE adaptation_session DROP COLUMN page_url;'
