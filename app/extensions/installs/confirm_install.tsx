import { atom } from 'jotai'
import type { ReadExtensionPackage } from '../../../protocol/extensions.ts'
import { showGlassAlert } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { AccessList } from '../look/AccessList.tsx'
import { type AccessWords, wordsForAccess } from '../look/access_words.ts'
import styles from './confirm_install.module.css'

const questions = atom(0)
/** Whether a person is being asked about an extension. */
export const isAskingAboutExtensionProvider = atom((get) => get(questions) > 0)

type AskedAccess = Pick<ReadExtensionPackage, 'name' | 'permissions' | 'origins' | 'newAccess'> &
  Partial<Pick<ReadExtensionPackage, 'missingParts'>>

/** True only when the person allows it. */
export async function confirmExtensionInstall(asked: AskedAccess): Promise<boolean> {
  const { name, permissions, origins, missingParts = [], newAccess } = asked
  const isUpdate = newAccess !== undefined && newAccess.length > 0
  const wanted = isUpdate ? newAccess : [...permissions, ...origins, ...missingParts]
  // Nothing that a person would have to think about.
  if (isUpdate && wordsForAccess(wanted).length === 0) return true
  store.set(questions, (count) => count + 1)
  const answer = await showGlassAlert(
    () => {
      const texts = currentTranslations().browser.extensions
      const items = wordsForAccess(wanted)
      const title = isUpdate ? texts.updatePermissionTitle({ name }) : texts.permissionTitle({ name })
      return {
        title,
        message: items.length === 0 ? texts.noPermissions : <Access items={items} />,
        actions: [
          { label: texts.deny, value: false, testId: 'browser-extension-permission-deny' },
          {
            label: texts.allow,
            value: true,
            isGranting: true,
            testId: 'browser-extension-permission-allow',
          },
        ],
      }
    },
    { dismissible: false },
  )
  store.set(questions, (count) => count - 1)
  return answer ?? false
}

function Access({ items }: { readonly items: readonly AccessWords[] }) {
  return (
    <div className={styles.access}>
      <p>{currentTranslations().browser.extensions.permissionDescription}</p>
      <div>
        <AccessList items={items} />
      </div>
    </div>
  )
}
