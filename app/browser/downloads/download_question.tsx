import { type Atom, useAtomValue } from 'jotai'
import { Download, FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { chooseDownloadFileName } from '../../../protocol/download_name.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { FileName } from '../../design/lists/FileName.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useNoticed } from '../../design/press/noticed.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import styles from './download_question.module.css'
import { formatConfirmationSize } from './download_sizes.ts'

type DownloadRequests = Atom<readonly DownloadStartRequest[]>

/** One file, with what is known of it. */
export function DownloadQuestion({ request }: { readonly request: DownloadStartRequest }) {
  const name = chooseDownloadFileName(request)
  const badge = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toUpperCase() : ''
  const { contentLength, url } = request
  const host = URL.parse(url)?.hostname
  return (
    <Question>
      <div className={styles.file}>
        <span className={styles.badge}>
          {badge.length > 0 && badge.length <= 4 ? badge : <FileText aria-hidden size={20} />}
        </span>
        <span className={styles.texts}>
          <span className={styles.name}>
            <FileName name={name} />
          </span>
          <span className={styles.details}>
            <span className={styles.size}>
              {contentLength < 0
                ? currentTranslations().browser.workspace.unknownSize
                : formatConfirmationSize(contentLength)}
            </span>
            {host && <span className={styles.host}>{host}</span>}
          </span>
        </span>
      </div>
    </Question>
  )
}

const namesShown = 4

/** Several of one page. More may come while it is read. */
export function DownloadsQuestion({ requests }: { readonly requests: DownloadRequests }) {
  const all = useAtomValue(requests)
  const rest = all.length - namesShown
  return (
    <Question>
      <div className={styles.file}>
        <span className={styles.badge}>{all.length}</span>
        <span className={styles.texts} data-testid="browser-download-confirm-rest">
          {all.slice(0, namesShown).map((request) => (
            <span key={request.url} className={styles.name}>
              <FileName name={chooseDownloadFileName(request)} />
            </span>
          ))}
          {rest > 0 && (
            <span className={styles.details}>{pair(`以及另外 ${rest} 个文件`, `and ${rest} more`)}</span>
          )}
        </span>
      </div>
    </Question>
  )
}

function Question({ children }: { readonly children: ReactNode }) {
  const dismiss = useDismissEnclosingSheet()
  const isNoticed = useNoticed()
  return (
    <div className={styles.question}>
      {children}
      <div className={styles.buttons}>
        <GlassActionButton
          label={currentTranslations().dialog.cancel}
          width="100%"
          height={52}
          data-testid="browser-download-confirm-cancel"
          onPressed={isNoticed ? () => void dismiss(false) : undefined}
        />
        <GlassActionButton
          icon={Download}
          label={currentTranslations().browser.workspace.download}
          width="100%"
          height={52}
          background="var(--action)"
          // It has the keyboard from the start, also while it does nothing yet.
          tabIndex={0}
          data-autofocus
          data-testid="browser-download-confirm-accept"
          onPressed={isNoticed ? () => void dismiss(true) : undefined}
        />
      </div>
    </div>
  )
}
