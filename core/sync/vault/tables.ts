/** The vault that is open on this device. */
export const syncVaultTable = `
  CREATE TABLE sync_vault (
    only INTEGER PRIMARY KEY CHECK (only = 1),
    service TEXT NOT NULL,
    account_id INTEGER NOT NULL,
    vault_id TEXT NOT NULL,
    sealed_key BLOB NOT NULL
  ) STRICT;
`
