/** The pages about the product itself: what is new, about, legal, feedback. */
import './about/about.tsx'
import './contact/contact.tsx'
import './feedback/feedback.tsx'
import './legal_lists.ts'
import './release_notes/release_notes.ts'
import './unknown_address/unknown_address.ts'
import './version/version.ts'
