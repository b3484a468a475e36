import { isNoted } from '../sync/tables.ts'

export const historyTables = `
  CREATE TABLE visit (
    id INTEGER PRIMARY KEY AUTOINCREMENT, -- never given twice: navigation entries refer to it
    url TEXT NOT NULL,
    title TEXT NOT NULL DEFAULT '',
    visited_at_ms INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX visit_by_time ON visit (visited_at_ms);
`

/** One moment. What lies in a removal already is left out, so that they never overlap. */
const removal = (state: string, condition = 'true') => `
    INSERT INTO visit_removal SELECT OLD.visited_at_ms, OLD.visited_at_ms + 1, ${state} WHERE ${condition}
      AND OLD.visited_at_ms >= coalesce((SELECT until_ms FROM visit_removal WHERE from_ms <= OLD.visited_at_ms
        ORDER BY from_ms DESC LIMIT 1), 0);`

const isUnsent = 'OLD.id IN (SELECT visit_id FROM visit_unsent)'

/** Visits are only added and removed. What was removed is known by its time alone: no word of it stays. */
export const sharedVisitTables = `
  CREATE TABLE visit_unsent (
    visit_id INTEGER PRIMARY KEY REFERENCES visit ON DELETE CASCADE
  ) STRICT;
  INSERT INTO visit_unsent SELECT id FROM visit;
  CREATE TABLE visit_removal (
    from_ms INTEGER PRIMARY KEY,
    until_ms INTEGER NOT NULL, -- without that moment
    -- unsent, then sent and, when the cloud holds no word of it any more, forgotten; or moved, which is forgotten once
    -- it is sent: nobody has removed that visit, or nobody has heard of it
    state TEXT NOT NULL
  ) STRICT;

  CREATE TRIGGER visit_shared_added AFTER INSERT ON visit WHEN ${isNoted} BEGIN
    INSERT INTO visit_unsent VALUES (NEW.id);
  END;
  CREATE TRIGGER visit_shared_changed AFTER UPDATE ON visit WHEN ${isNoted} BEGIN
    ${removal("'moved'", `OLD.visited_at_ms <> NEW.visited_at_ms AND NOT ${isUnsent}`)}
    INSERT INTO visit_unsent VALUES (NEW.id) ON CONFLICT DO NOTHING;
  END;
  -- Before: after it, what is unsent has gone with the visit.
  CREATE TRIGGER visit_shared_removed BEFORE DELETE ON visit WHEN ${isNoted} BEGIN
    ${removal(`CASE WHEN ${isUnsent} THEN 'moved' ELSE 'unsent' END`)}
  END;
`
