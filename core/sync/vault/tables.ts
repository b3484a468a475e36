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

/** However a session has ended: who signs in again here, perhaps on a device that was removed, needs the PIN. */
export const vaultLockedWithSession = `
  CREATE TRIGGER account_session_ended AFTER DELETE ON account_session BEGIN
    DELETE FROM sync_vault;
  END;
`
