/** The pages about the product itself: what is new, about, legal, feedback. */
import './legal_lists.ts'
import './release_notes/release_notes.ts'
import './version/version.ts'
