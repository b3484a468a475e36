/** Thinking ends where the answer begins. */
export const answerStartColumn = 'ALTER TABLE agent_run ADD COLUMN answer_started_at_ms INTEGER'

export const agentThreadTables = `
  CREATE TABLE agent_thread (
    number INTEGER PRIMARY KEY AUTOINCREMENT, -- the window's handles carry it
    id TEXT NOT NULL UNIQUE,
    target TEXT NOT NULL, -- JSON
    agent_id TEXT NOT NULL,
    title TEXT NOT NULL,
    is_titled INTEGER NOT NULL,
    is_listed INTEGER NOT NULL,
    choice_order INTEGER NOT NULL DEFAULT 0, -- the greatest of a target is the chosen one
    revision INTEGER NOT NULL DEFAULT 0,
    removed_at_revision INTEGER NOT NULL DEFAULT 0, -- who knows only an older one reads everything anew
    created_at_ms INTEGER NOT NULL,
    updated_at_ms INTEGER NOT NULL,
    parent_run_id TEXT, -- of the run that has started it
    launch TEXT -- JSON
  ) STRICT;
  CREATE INDEX agent_thread_by_target ON agent_thread (target, updated_at_ms);
  CREATE INDEX agent_thread_by_parent ON agent_thread (parent_run_id) WHERE parent_run_id IS NOT NULL;

  CREATE TABLE agent_run (
    id TEXT PRIMARY KEY,
    thread_number INTEGER NOT NULL REFERENCES agent_thread ON DELETE CASCADE,
    question_id TEXT NOT NULL,
    status TEXT NOT NULL,
    stop_reason TEXT,
    started_at_ms INTEGER NOT NULL,
    finished_at_ms INTEGER,
    failure TEXT, -- JSON
    input_tokens INTEGER NOT NULL DEFAULT 0,
    output_tokens INTEGER NOT NULL DEFAULT 0,
    revision INTEGER NOT NULL,
    replaced_by TEXT -- a run that may still turn out to say nothing
  ) STRICT;
  CREATE INDEX agent_run_by_thread ON agent_run (thread_number, revision);
  CREATE INDEX agent_run_under_way ON agent_run (thread_number) WHERE status = 'running';

  CREATE TABLE agent_item (
    id TEXT PRIMARY KEY,
    thread_number INTEGER NOT NULL REFERENCES agent_thread ON DELETE CASCADE,
    run_id TEXT NOT NULL,
    position INTEGER NOT NULL,
    revision INTEGER NOT NULL,
    view TEXT NOT NULL, -- JSON
    tool_output TEXT -- what the model was told
  ) STRICT;
  CREATE INDEX agent_item_by_position ON agent_item (thread_number, position);
  CREATE INDEX agent_item_by_revision ON agent_item (thread_number, revision);
  CREATE INDEX agent_item_by_run ON agent_item (run_id);

  CREATE TABLE agent_image (
    id TEXT PRIMARY KEY,
    item_id TEXT NOT NULL REFERENCES agent_item ON DELETE CASCADE,
    media_type TEXT NOT NULL,
    bytes BLOB NOT NULL
  ) STRICT;
  CREATE INDEX agent_image_by_item ON agent_image (item_id);
`
