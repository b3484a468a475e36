import { type CSSProperties, memo, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../../l10n/l10n.ts'
import { drawText } from './draw_text.ts'
import { footerHeight, type ReaderLayout } from './lay_out_article.ts'
import { firstOffsetOf, type ReaderFragment } from './paginate.ts'
import styles from './ReaderPageSheet.module.css'
import { dressArticle } from './reader_look.ts'
import type { ReaderSession } from './reader_session.ts'

interface ReaderPageSheetProps {
  readonly session: ReaderSession
  readonly layout: ReaderLayout
  readonly page: number
  readonly query: string
}

/** One page of an article: its text, the chapter and how far it is. */
export function ReaderPageSheet({ session, layout, page, query }: ReaderPageSheetProps) {
  const { look, width, height } = layout.format
  const fragments = layout.pages[page] ?? []
  const text = useRef<HTMLDivElement>(null)
  const { article } = session
  useLayoutEffect(() => dressArticle(text.current as HTMLElement, article, look), [article, look])
  const size = { '--margin': `${look.margin}px`, width: width + 2 * look.margin } as CSSProperties
  return (
    <section className={styles.sheet} style={size} data-testid={`reader-page-${page}`}>
      <div ref={text} className={styles.text} style={{ height }}>
        {fragments.map((fragment) => (
          <ReaderBlockView
            key={`${fragment.block.offset} ${fragment.start}`}
            {...{ session, layout, fragment, query }}
          />
        ))}
      </div>
      {fragments.length > 0 && <Footer {...{ session, layout, page }} />}
    </section>
  )
}

function Footer({ session, layout, page }: Omit<ReaderPageSheetProps, 'query'>) {
  const texts = useTexts().browser.reader
  const { pages, isWhole, format } = layout
  const total = pages.length
  const progress =
    format.look.flow === 'scroll'
      ? `${Math.round(((page + 1) * 100) / total)}%`
      : texts.page({ current: page + 1, total })
  return (
    <footer className={styles.footer} style={{ height: footerHeight }}>
      <span>{session.chapterAt(firstOffsetOf(pages[page] ?? []))}</span>
      {/* Until all pages are known, nobody can say how far this one is. */}
      <span>{isWhole && progress}</span>
    </footer>
  )
}

interface ReaderBlockViewProps {
  readonly session: ReaderSession
  readonly layout: ReaderLayout
  readonly fragment: ReaderFragment
  readonly query: string
}

const ReaderBlockView = memo(function ReaderBlockView(props: ReaderBlockViewProps) {
  const { block, height, gapAfter } = props.fragment
  const style = { height, marginBottom: gapAfter }
  return block.imageUrl ? (
    <ArticleImage session={props.session} url={block.imageUrl} description={block.text} style={style} />
  ) : (
    <TextBlock {...props} style={style} />
  )
})

function TextBlock({
  session,
  layout,
  fragment,
  query,
  style,
}: ReaderBlockViewProps & { readonly style: CSSProperties }) {
  const holder = useRef<HTMLDivElement>(null)
  const { block, start, end } = fragment
  const { formulaScales: scales } = layout
  useLayoutEffect(() => {
    const { element } = drawText(block, {
      start,
      end,
      query,
      formulas: session.formulas,
      scales,
      images: session.images,
    })
    holder.current?.replaceChildren(element)
  }, [block, start, end, query, session, scales])
  return <div ref={holder} className={styles.words} style={style} />
}

interface ArticleImageProps {
  readonly session: ReaderSession
  readonly url: string
  readonly description: string
  readonly style: CSSProperties
}

function ArticleImage({ session, url, description, style }: ArticleImageProps) {
  const texts = useTexts().browser.reader
  const [source, setSource] = useState<string | 'failed'>()
  const tell = (isMissing: boolean) => {
    if (isMissing) setSource('failed')
    session.noteImage(url, isMissing)
  }
  const fail = useEffectEvent(() => tell(true))
  useEffect(() => {
    let isWanted = true
    session.images.find(url).then(
      (found) => isWanted && setSource(found),
      () => isWanted && fail(),
    )
    return () => {
      isWanted = false
    }
  }, [session, url])
  if (source === 'failed') {
    return (
      <p className={styles.missing} style={style}>
        {description || texts.imageFailed}
      </p>
    )
  }
  return (
    <div className={styles.image} style={style} data-loading={!source || undefined}>
      {source && (
        <img
          src={source}
          alt={description}
          draggable={false}
          onLoad={() => tell(false)}
          onError={() => tell(true)}
        />
      )}
    </div>
  )
}
