import { atom } from 'jotai'
import type { ReadExtensionPackage } from '../../../protocol/extensions.ts'
import { showGlassAlert } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import styles from './confirm_install.module.css'

const questions = atom(0)
/** Whether a person is being asked about an extension. */
export const isAskingAboutExtensionProvider = atom((get) => get(questions) > 0)

type AskedAccess = Pick<ReadExtensionPackage, 'name' | 'permissions' | 'origins' | 'newAccess'>

/** True only when the person allows it. */
export async function confirmExtensionInstall(asked: AskedAccess): Promise<boolean> {
  const { name, permissions, origins, newAccess } = asked
  const isUpdate = newAccess !== undefined && newAccess.length > 0
  const items = [...new Set(isUpdate ? newAccess : [...permissions, ...origins])].sort()
  store.set(questions, (count) => count + 1)
  const answer = await showGlassAlert(
    () => {
      const texts = currentTranslations().browser.extensions
      const title = isUpdate ? texts.updatePermissionTitle({ name }) : texts.permissionTitle({ name })
      return {
        title,
        message: items.length === 0 ? texts.noPermissions : <AccessList items={items} />,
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

function AccessList({ items }: { readonly items: readonly string[] }) {
  return (
    <div className={styles.access}>
      <p>{currentTranslations().browser.extensions.permissionDescription}</p>
      <ul>
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </div>
  )
}
