/** What assistants have seen in a conversation, and where they may type and press. */
export const agentSiteTable = `
  CREATE TABLE agent_site (
    thread_number INTEGER NOT NULL REFERENCES agent_thread ON DELETE CASCADE,
    site TEXT NOT NULL, -- empty for what the person keeps in the browser itself
    is_allowed INTEGER NOT NULL,
    PRIMARY KEY (thread_number, site)
  ) STRICT, WITHOUT ROWID;
`
