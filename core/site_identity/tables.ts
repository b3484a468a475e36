/**
 * What is known of sites by the pages that were visited. An address is that of a page or, for the rest of its site, its
 * origin. Pictures lie apart, so that choosing one doesn't read them all.
 */
export const siteIdentityTables = `
  CREATE TABLE site_page (
    address TEXT PRIMARY KEY,
    metadata TEXT, -- as JSON
    seen_at_ms INTEGER NOT NULL
  ) STRICT;
  CREATE TABLE site_icon (
    id INTEGER PRIMARY KEY,
    href TEXT NOT NULL UNIQUE,
    kind TEXT NOT NULL,
    fresh_until_ms INTEGER NOT NULL -- one without a picture could not be had
  ) STRICT;
  CREATE TABLE site_icon_picture (
    icon_id INTEGER NOT NULL REFERENCES site_icon ON DELETE CASCADE,
    color_scheme TEXT NOT NULL,
    pixels INTEGER NOT NULL,
    image BLOB NOT NULL, -- a PNG
    PRIMARY KEY (icon_id, color_scheme, pixels)
  ) STRICT;
  CREATE TABLE site_page_icon (
    address TEXT NOT NULL REFERENCES site_page ON DELETE CASCADE,
    icon_id INTEGER NOT NULL REFERENCES site_icon ON DELETE CASCADE,
    PRIMARY KEY (address, icon_id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX site_page_icon_by_icon ON site_page_icon (icon_id);

  CREATE TABLE site_cover (
    url TEXT PRIMARY KEY,
    page_url TEXT NOT NULL,
    image BLOB, -- as the site sent it
    is_pinned INTEGER NOT NULL,
    fetched_at_ms INTEGER NOT NULL
  ) STRICT;
`
