import { Share, TriangleAlert, X } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { shareText } from '../../browser/chrome/sharing/share_page.tsx'
import type { PageArticle } from '../../browser/reader/page_article.ts'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { MarkdownTextView } from '../../design/markdown/MarkdownTextView.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { HairlineDivider } from '../../design/pieces/dividers.tsx'
import { Spinner } from '../../design/pieces/Spinner.tsx'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { markdownOf } from './article_markdown.ts'
import styles from './ExtractedContentPreview.module.css'

type Load =
  | { readonly state: 'loading' }
  | { readonly state: 'failed'; readonly error: unknown }
  | { readonly state: 'loaded'; readonly article: PageArticle }

/** What of a page would go into a notebook. */
export function ExtractedContentPreview({ extract }: { readonly extract: () => Promise<PageArticle> }) {
  const texts = useTexts()
  const dismiss = useDismissEnclosingSheet()
  const [attempt, setAttempt] = useState(0)
  const [load, setLoad] = useState<Load>({ state: 'loading' })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt reads once
  useEffect(() => {
    let isWanted = true
    const show = (next: Load) => isWanted && setLoad(next)
    show({ state: 'loading' })
    extract().then(
      (article) => show({ state: 'loaded', article }),
      (error) => show({ state: 'failed', error }),
    )
    return () => {
      isWanted = false
    }
  }, [attempt])
  return (
    <div className={styles.sheet} data-testid="browser-page-extracted-content-preview-sheet">
      <header className={styles.head}>
        <CircleIconButton
          icon={X}
          size={32}
          iconSize={16}
          tooltip={texts.dialog.cancel}
          data-testid="browser-page-popup-close"
          onPressed={() => void dismiss()}
        />
        <h2>{texts.browser.pageMenu.popup.extractedContentPreview}</h2>
        {load.state === 'loaded' && (
          <CircleIconButton
            icon={Share}
            size={32}
            iconSize={16}
            tooltip={texts.browser.menu.share}
            data-testid="browser-page-extracted-content-preview-share"
            onPressed={() => void shareText(load.article.renderedContent, load.article.title)}
          />
        )}
      </header>
      <HairlineDivider />
      {load.state === 'loading' && (
        <div className={styles.middle} data-testid="browser-page-extracted-content-preview-loading">
          <Spinner size={22} />
        </div>
      )}
      {load.state === 'failed' && (
        <div role="alert" className={styles.middle}>
          <TriangleAlert aria-hidden size={28} color="var(--danger)" />
          <p>{describeErrorForUser(load.error)}</p>
          <GlassActionButton
            label={texts.app.retry}
            width={88}
            height={40}
            cornerRadius={20}
            data-testid="browser-page-extracted-content-preview-retry"
            onPressed={() => setAttempt(attempt + 1)}
          />
        </div>
      )}
      {load.state === 'loaded' && <Article article={load.article} />}
    </div>
  )
}

function Article({ article }: { readonly article: PageArticle }) {
  const { title, url } = article
  const text = useMemo(() => markdownOf(article), [article])
  return (
    <article className={styles.article} data-testid="browser-page-extracted-content-preview-scroll-view">
      <h3>{title}</h3>
      <p className={styles.address}>{url}</p>
      <HairlineDivider />
      <div className={styles.text} data-testid="browser-page-extracted-content-preview-body">
        <MarkdownTextView text={text} fontSize={15} lineHeight={1.5} />
      </div>
    </article>
  )
}
