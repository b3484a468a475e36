export const learningTables = `
  CREATE TABLE learning_notebook (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    language TEXT NOT NULL,
    path_id TEXT, -- of the levels that are open
    created_at_ms INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE learning_material (
    id TEXT PRIMARY KEY, -- its file bears it
    notebook_id TEXT NOT NULL REFERENCES learning_notebook ON DELETE CASCADE,
    name TEXT NOT NULL,
    format TEXT NOT NULL,
    size_bytes INTEGER NOT NULL,
    address TEXT, -- of the page that it was
    figures TEXT NOT NULL, -- JSON
    UNIQUE (notebook_id, name)
  ) STRICT;

  CREATE TABLE learning_passage (
    number INTEGER PRIMARY KEY AUTOINCREMENT, -- the model names it by this
    material_id TEXT NOT NULL REFERENCES learning_material ON DELETE CASCADE,
    headings TEXT NOT NULL, -- JSON, the outermost first
    page INTEGER,
    area TEXT, -- JSON
    text TEXT NOT NULL
  ) STRICT;
  CREATE INDEX learning_passage_by_material ON learning_passage (material_id, number);

  CREATE TABLE learning_unit (
    id TEXT PRIMARY KEY,
    notebook_id TEXT NOT NULL REFERENCES learning_notebook ON DELETE CASCADE,
    path_id TEXT NOT NULL,
    position INTEGER NOT NULL,
    title TEXT NOT NULL,
    is_by_rule INTEGER NOT NULL, -- no model has taken part
    content TEXT -- JSON, as soon as somebody has asked for it
  ) STRICT;
  CREATE INDEX learning_unit_by_notebook ON learning_unit (notebook_id, position);

  CREATE TABLE learning_concept (
    id TEXT PRIMARY KEY,
    unit_id TEXT NOT NULL REFERENCES learning_unit ON DELETE CASCADE, -- that introduces it
    position INTEGER NOT NULL,
    title TEXT NOT NULL,
    summary TEXT NOT NULL
  ) STRICT;
  CREATE INDEX learning_concept_by_unit ON learning_concept (unit_id, position);

  CREATE TABLE learning_revisit (
    unit_id TEXT NOT NULL REFERENCES learning_unit ON DELETE CASCADE,
    concept_id TEXT NOT NULL REFERENCES learning_concept ON DELETE CASCADE,
    PRIMARY KEY (unit_id, concept_id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX learning_revisit_by_concept ON learning_revisit (concept_id);

  CREATE TABLE learning_source (
    concept_id TEXT NOT NULL REFERENCES learning_concept ON DELETE CASCADE,
    passage_number INTEGER NOT NULL REFERENCES learning_passage ON DELETE CASCADE,
    PRIMARY KEY (concept_id, passage_number)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX learning_source_by_passage ON learning_source (passage_number);

  CREATE TABLE learning_task (
    id TEXT PRIMARY KEY,
    notebook_id TEXT NOT NULL REFERENCES learning_notebook ON DELETE CASCADE,
    unit_id TEXT REFERENCES learning_unit ON DELETE CASCADE, -- whose content it makes; else it makes a path
    path_id TEXT, -- that it makes or adds to
    materials TEXT NOT NULL, -- JSON, the ids of those that it reads
    status TEXT NOT NULL,
    items TEXT NOT NULL, -- JSON
    failure TEXT -- JSON
  ) STRICT;
  CREATE INDEX learning_task_by_notebook ON learning_task (notebook_id);
  CREATE INDEX learning_task_by_unit ON learning_task (unit_id);

  -- What a model has answered to a task that is not done yet: nothing is asked and paid for twice.
  CREATE TABLE learning_answer (
    task_id TEXT NOT NULL REFERENCES learning_task ON DELETE CASCADE,
    question TEXT NOT NULL, -- its hash
    material_id TEXT REFERENCES learning_material ON DELETE CASCADE, -- the only one that it was about
    answer TEXT NOT NULL, -- JSON
    PRIMARY KEY (task_id, question)
  ) STRICT;
  CREATE INDEX learning_answer_by_material ON learning_answer (material_id);
`
