import { Check } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { openLinkAndReturnToWorkspace } from '../../product/open_link.ts'
import { type LegalPage, legalPageUrl } from '../../product/site.ts'
import styles from './LoginAgreementRow.module.css'

interface LoginAgreementRowProps {
  readonly isChecked: boolean
  readonly onToggled: () => void
}

/** Nobody signs in before. It begins unticked each time. */
export function LoginAgreementRow({ isChecked, onToggled }: LoginAgreementRowProps) {
  const texts = useTexts().browser.auth.external
  return (
    <label className={styles.row} data-testid="login-agreement-row">
      <input type="checkbox" checked={isChecked} onChange={onToggled} aria-label={texts.agreement} />
      <span className={styles.box} data-testid="login-agreement-checkbox">
        <Check aria-hidden size={12} strokeWidth={3.5} />
      </span>
      <span>
        {texts.agreement} <DocumentLink page="user-agreement" label={texts.userAgreement} />
        {texts.agreementConjunction}
        <DocumentLink page="privacy-policy" label={texts.privacyPolicy} />
        {texts.agreementSuffix}
      </span>
    </label>
  )
}

function DocumentLink({ page, label }: { readonly page: LegalPage; readonly label: string }) {
  return (
    <button type="button" onClick={() => void openLinkAndReturnToWorkspace(legalPageUrl(page))}>
      {label}
    </button>
  )
}
