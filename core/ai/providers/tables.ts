export const aiProviderTables = `
  CREATE TABLE ai_provider (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    protocol TEXT NOT NULL,
    base_url TEXT, -- none: the protocol's own
    sealed_key BLOB, -- none: it has no key
    position INTEGER NOT NULL
  ) STRICT;
  CREATE TABLE ai_model (
    id TEXT PRIMARY KEY,
    provider_id TEXT NOT NULL REFERENCES ai_provider ON DELETE CASCADE,
    config TEXT NOT NULL, -- JSON
    position INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX ai_model_by_provider ON ai_model (provider_id, position);
  CREATE TABLE ai_agent (
    id TEXT PRIMARY KEY,
    model_id TEXT NOT NULL
  ) STRICT;
`
