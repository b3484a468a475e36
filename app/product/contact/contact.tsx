/** Groups in which people talk to the makers, where a build names any. */
import { Users } from 'lucide-react'
import { pushPage } from '../../design/routes/pages.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { settingsCategories } from '../../settings/settings_door.ts'
import { maker } from '../maker.ts'
import { ContactDeveloperPage } from './ContactDeveloperPage.tsx'

if (maker.groupPictureUrl !== '' || maker.groupNumber !== '') {
  settingsCategories.add('contact', {
    title: () => currentTranslations().settings.contactDeveloper.title,
    icon: Users,
    open: () => void pushPage((page) => <ContactDeveloperPage {...maker} onBack={() => page.close()} />),
  })
}
