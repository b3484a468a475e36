export const downloadTables = `
  CREATE TABLE download (
    id TEXT PRIMARY KEY,
    url TEXT NOT NULL,
    file_name TEXT NOT NULL,
    mime_type TEXT,
    total_bytes INTEGER,
    received_bytes INTEGER NOT NULL,
    state TEXT NOT NULL,
    started_at_ms INTEGER NOT NULL,
    ended_at_ms INTEGER,
    error TEXT,
    folder TEXT NOT NULL,
    local_path TEXT,
    file_stamp TEXT, -- of the finished file: another one in its place is not ours to delete
    validator TEXT, -- what is there so far is a part of this version
    is_repeatable INTEGER NOT NULL, -- 0: only its page can give it once more
    request TEXT NOT NULL -- JSON, without cookies
  ) STRICT;
  CREATE INDEX download_by_time ON download (started_at_ms);
`
