/** What each version has brought: its page, what an upgrade shows of it, and the look for newer ones. */
import { ownPages } from '../../browser/tabs/OwnPage.tsx'
import './after_start.ts'
import { ReleaseNotesPage } from './ReleaseNotesPage.tsx'

ownPages.add('updates', ReleaseNotesPage)

export { checkForNewReleases } from './newer_releases/newer_releases.tsx'
