import { isOfBuiltInBook } from '../books/built_in_book.ts'

export const studyTables = `
  ALTER TABLE learning_notebook ADD COLUMN goal TEXT; -- JSON; none while somebody only explores
  ALTER TABLE learning_material ADD COLUMN is_from_book INTEGER NOT NULL DEFAULT 0; -- only its text has come along

  -- That a notebook was made from.
  CREATE TABLE learning_book (
    notebook_id TEXT PRIMARY KEY REFERENCES learning_notebook ON DELETE CASCADE,
    book_id TEXT NOT NULL UNIQUE,
    about TEXT NOT NULL -- JSON
  ) STRICT;

  -- What notebooks are shared as.
  CREATE TABLE learning_share (
    notebook_id TEXT PRIMARY KEY REFERENCES learning_notebook ON DELETE CASCADE,
    version INTEGER NOT NULL, -- so often it was shared
    book_id TEXT UNIQUE, -- none once it is withdrawn
    shared_at_ms INTEGER NOT NULL
  ) STRICT;

  -- Where a person stands in a section. What plans and maps are made of has columns of its own.
  CREATE TABLE learning_study (
    unit_id TEXT PRIMARY KEY REFERENCES learning_unit ON DELETE CASCADE,
    progress TEXT NOT NULL,
    window_cursor INTEGER NOT NULL,
    due_at_ms INTEGER, -- none before something was answered
    studied_at_ms INTEGER NOT NULL,
    state TEXT NOT NULL -- JSON
  ) STRICT;

  CREATE TABLE learning_card_session (
    unit_id TEXT NOT NULL REFERENCES learning_unit ON DELETE CASCADE,
    block_id TEXT NOT NULL,
    session TEXT NOT NULL, -- JSON
    PRIMARY KEY (unit_id, block_id)
  ) STRICT;

  CREATE TABLE learning_lesson_page (
    unit_id TEXT PRIMARY KEY REFERENCES learning_unit ON DELETE CASCADE,
    page INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE learning_activity_draft (
    unit_id TEXT NOT NULL REFERENCES learning_unit ON DELETE CASCADE,
    activity_id TEXT NOT NULL,
    draft TEXT NOT NULL, -- JSON
    PRIMARY KEY (unit_id, activity_id)
  ) STRICT;

  CREATE TABLE learning_submission (
    id TEXT PRIMARY KEY,
    unit_id TEXT NOT NULL REFERENCES learning_unit ON DELETE CASCADE,
    submission TEXT NOT NULL, -- JSON
    status TEXT NOT NULL,
    outcome TEXT
  ) STRICT;
  CREATE INDEX learning_submission_by_unit ON learning_submission (unit_id);
`

/** JSON. None where no model has judged. */
export const modelReviewColumn = 'ALTER TABLE learning_submission ADD COLUMN review TEXT'

/** Where to go on also depends on the cards that are only begun. */
export const dropWindowCursor = 'ALTER TABLE learning_study DROP COLUMN window_cursor'

/** The books were mended. A chapter without its text has it from its book as soon as somebody looks. */
export const renewedBookTexts = `UPDATE learning_unit SET content = NULL
  WHERE is_by_rule = 0 AND content NOT LIKE '%"capstone":%' AND ${isOfBuiltInBook}`

/** What was written in a section once went out of sight with it, and is still among the answers. */
export const writtenAnswersInSight = `INSERT OR IGNORE INTO learning_card_session (unit_id, block_id, session)
  SELECT unit_id, block_id, json_set(json_remove(submission, '$.submissionId', '$.answer'), '$.blockId', block_id,
    '$.draft', json_object('text', submission ->> '$.answer.text'), '$.submission', json(submission))
  FROM (
    SELECT unit_id, answer.value ->> '$.blockId' AS block_id, answer.value -> '$.submission' AS submission, max(answer.key)
    FROM learning_study, json_each(CASE WHEN json_valid(state) THEN state ELSE '{}' END, '$.answers') AS answer
    WHERE answer.value ->> '$.submission.answer.tag' = 'microOpenProbe' GROUP BY unit_id
  )`
