import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'
import styles from './security_guide.module.css'

export function showSecurityGuide(): void {
  void showGlassSheet(() => {
    const texts = currentTranslations().browser.account.securityPage
    return {
      title: texts.guide,
      children: (
        <div className={styles.notes} data-testid="account-security-guide-sheet">
          <p>{texts.guideBindings}</p>
          <p>{texts.guidePassword}</p>
          <p>{texts.guideLogout}</p>
        </div>
      ),
    }
  })
}
