/** Until the title of a new visit is known, that of an earlier one is the best. */
const addVisit = `
    INSERT INTO visited_address VALUES (NEW.url, NEW.title, 1, NEW.visited_at_ms)
      ON CONFLICT (url) DO UPDATE SET
        title = coalesce(nullif(excluded.title, ''), title),
        visits = visits + 1,
        last_visited_at_ms = max(last_visited_at_ms, excluded.last_visited_at_ms);`

/** Most addresses were visited once: their row goes without looking for other visits. */
const removeVisit = `
    DELETE FROM visited_address WHERE url = OLD.url AND visits = 1;
    UPDATE visited_address SET
      title = coalesce((SELECT visit.title FROM visit WHERE visit.url = OLD.url AND visit.title <> ''
        ORDER BY visited_at_ms DESC LIMIT 1), ''),
      visits = visits - 1,
      last_visited_at_ms = (SELECT max(visited_at_ms) FROM visit WHERE visit.url = OLD.url)
      WHERE url = OLD.url;`

const addAllVisits = `
  INSERT INTO visited_address
    SELECT url, coalesce((SELECT titled.title FROM visit AS titled WHERE titled.url = visit.url
      AND titled.title <> '' ORDER BY titled.visited_at_ms DESC LIMIT 1), ''), count(*), max(visited_at_ms)
    FROM visit GROUP BY url;
`

/** With what fills them where no trigger has. */
export const tablesKeptByTriggers = { visited_address: addAllVisits }

/** One row for each address of the history. Triggers keep it, so that it follows whoever changes a visit. */
export const omniboxTables = `
  CREATE TABLE visited_address (
    url TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    visits INTEGER NOT NULL,
    last_visited_at_ms INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX visit_by_url ON visit (url, visited_at_ms);

  CREATE TRIGGER visit_added AFTER INSERT ON visit BEGIN ${addVisit}
  END;
  CREATE TRIGGER visit_removed AFTER DELETE ON visit BEGIN ${removeVisit}
  END;
  CREATE TRIGGER visit_changed AFTER UPDATE ON visit BEGIN ${removeVisit} ${addVisit}
  END;
${addAllVisits}`
