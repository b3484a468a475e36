import { CircleUser, List } from 'lucide-react'
import { currentTranslations } from '../l10n/l10n.ts'
import { settingsCategories } from '../settings/settings_door.ts'
import { openLinkAndReturnToWorkspace } from './open_link.ts'
import { legalPageUrl } from './site.ts'

const texts = () => currentTranslations().settings.about

settingsCategories.add('thirdPartySharing', {
  title: () => texts().thirdPartySharingList,
  icon: List,
  open: () => void openLinkAndReturnToWorkspace(legalPageUrl('third-party-sharing-list')),
})
settingsCategories.add('personalInfo', {
  title: () => texts().personalInfoCollectionList,
  icon: CircleUser,
  open: () => void openLinkAndReturnToWorkspace(legalPageUrl('personal-info-collection-list')),
})
