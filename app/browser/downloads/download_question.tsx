import { Download, FileText } from 'lucide-react'
import { chooseDownloadFileName } from '../../../protocol/download_name.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { useNoticed } from '../../design/press/noticed.ts'
import { pair } from '../../l10n/l10n.ts'
import styles from './download_question.module.css'
import { formatConfirmationSize } from './download_sizes.ts'

let lastQuestion: Promise<unknown> = Promise.resolve()

/** Questions wait their turn; each is about its own file. By then it may not be worth one any more. */
export function askToDownload(request: DownloadStartRequest, isOpen: () => boolean): Promise<boolean> {
  const ask = () =>
    isOpen() &&
    showGlassSheet<boolean>(() => ({
      title: pair('要下载此文件吗？', 'Do you want to download this file?'),
      children: <DownloadQuestion request={request} />,
    }))
  const answer = lastQuestion.then(ask).then((isWanted) => isWanted === true)
  lastQuestion = answer.catch(() => {})
  return answer
}

function DownloadQuestion({ request }: { readonly request: DownloadStartRequest }) {
  const dismiss = useDismissEnclosingSheet()
  const isNoticed = useNoticed()
  const name = chooseDownloadFileName(request)
  const badge = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toUpperCase() : ''
  const { contentLength, url } = request
  const host = URL.parse(url)?.hostname
  return (
    <div className={styles.question}>
      <div className={styles.file}>
        <span className={styles.badge}>
          {badge.length > 0 && badge.length <= 4 ? badge : <FileText aria-hidden size={20} />}
        </span>
        <span className={styles.texts}>
          <span className={styles.name} title={name}>
            {name}
          </span>
          <span className={styles.details}>
            <span className={styles.size}>
              {contentLength < 0 ? pair('未知大小', 'Unknown size') : formatConfirmationSize(contentLength)}
            </span>
            {host && <span className={styles.host}>{host}</span>}
          </span>
        </span>
      </div>
      <div className={styles.buttons}>
        <GlassActionButton
          label={pair('取消', 'Cancel')}
          width="100%"
          height={52}
          data-testid="browser-download-confirm-cancel"
          onPressed={() => void dismiss(false)}
        />
        <GlassActionButton
          icon={Download}
          label={pair('下载', 'Download')}
          width="100%"
          height={52}
          background="var(--action)"
          data-testid="browser-download-confirm-accept"
          onPressed={isNoticed ? () => void dismiss(true) : undefined}
        />
      </div>
    </div>
  )
}
