import type { MarkedToken, Token, Tokens } from 'marked'
import { type CSSProperties, Fragment, memo, type ReactNode, useMemo, useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { MarkdownCodeBlock } from '../pieces/MarkdownCodeBlock.tsx'
import { Formula, IsBeingWritten } from './Formula.tsx'
import { GrowingMarkdown } from './growing_markdown.ts'
import styles from './MarkdownTextView.module.css'
import { decodeEntities, type FormulaToken, type MarkdownToken, readMarkdown } from './read_markdown.ts'

interface MarkdownTextViewProps {
  readonly text: string
  readonly colour?: string
  /** In pixels of an unscaled text. */
  readonly fontSize?: number
  readonly lineHeight?: number
  /** What is more is cut, with an ellipsis. */
  readonly maximumLines?: number
  /** It is still being written: marks that are open count as closed. */
  readonly isGrowing?: boolean
  /** For a link to the web. Without it, and for all others, a link is only text. */
  readonly onOpenLink?: (url: string) => void
}

/** What nests deeper is shown as it was written. */
const deepest = 30

/**
 * Text from models and strangers. It reaches nobody: pictures become links, and HTML is text. A link is followed only
 * when the person presses it.
 */
export function MarkdownTextView({
  text,
  colour,
  fontSize = 17,
  lineHeight = 1.6,
  maximumLines,
  isGrowing = false,
  onOpenLink,
}: MarkdownTextViewProps) {
  const [growing] = useState(() => new GrowingMarkdown())
  const tokens = useMemo(
    () => (isGrowing ? growing.read(text) : readMarkdown(text)),
    [text, isGrowing, growing],
  )
  const style = { '--size': `${fontSize / 16}rem`, lineHeight, color: colour } as CSSProperties
  return (
    <div
      className={styles.text}
      data-markdown=""
      data-cut={maximumLines !== undefined || undefined}
      style={maximumLines === undefined ? style : { ...style, WebkitLineClamp: maximumLines }}
    >
      {tokens.map((token, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: only the last part of a growing text changes
        <IsBeingWritten key={index} value={isGrowing && index === tokens.length - 1}>
          <Part token={token} onOpenLink={onOpenLink} />
        </IsBeingWritten>
      ))}
    </div>
  )
}

type LinkOpener = MarkdownTextViewProps['onOpenLink']

function isFormula(token: MarkdownToken): token is FormulaToken {
  return token.type === 'formula'
}

const Part = memo(
  ({ token, onOpenLink }: { readonly token: MarkdownToken; readonly onOpenLink: LinkOpener }) =>
    draw(token, onOpenLink, 0),
  (before, now) => before.token.raw === now.token.raw && before.onOpenLink === now.onOpenLink,
)

function draw(token: MarkdownToken, onOpenLink: LinkOpener, depth: number): ReactNode {
  if (depth > deepest) return token.raw
  const all = (tokens: readonly Token[]) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have nothing but their order
    tokens.map((each, index) => <Fragment key={index}>{draw(each, onOpenLink, depth + 1)}</Fragment>)
  if (isFormula(token)) return <Formula tex={token.tex} raw={token.raw} isDisplayed={token.isDisplayed} />
  const known = token as MarkedToken
  switch (known.type) {
    case 'space':
    case 'def':
      return null
    case 'paragraph':
      return <p>{all(known.tokens)}</p>
    case 'heading': {
      const Heading = `h${known.depth}` as 'h1'
      return <Heading>{all(known.tokens)}</Heading>
    }
    case 'code':
      return <MarkdownCodeBlock code={known.text} />
    case 'blockquote':
      return <blockquote>{all(known.tokens)}</blockquote>
    case 'list':
      return known.ordered ? (
        <ol start={known.start || 1}>{all(known.items)}</ol>
      ) : (
        <ul>{all(known.items)}</ul>
      )
    case 'list_item':
      return <li data-task={known.task || undefined}>{all(known.tokens)}</li>
    case 'checkbox':
      return (
        <input
          type="checkbox"
          checked={known.checked}
          disabled
          aria-label={known.checked ? pair('已完成', 'Done') : pair('未完成', 'To do')}
        />
      )
    case 'table':
      return <Table table={known} cell={({ tokens }) => all(withLineBreaks(tokens))} />
    case 'hr':
      return <hr />
    case 'text':
      return known.tokens ? all(known.tokens) : decodeEntities(known.text)
    case 'escape':
      return known.text
    case 'strong':
      return <strong>{all(known.tokens)}</strong>
    case 'em':
      return <em>{all(known.tokens)}</em>
    case 'del':
      return <del>{all(known.tokens)}</del>
    case 'codespan':
      return <code>{known.text}</code>
    case 'br':
      return <br />
    case 'link':
    case 'image':
      return (
        <Link url={known.href} onOpenLink={onOpenLink}>
          {known.type === 'link' ? all(known.tokens) : known.text || known.href}
        </Link>
      )
    default:
      return token.raw
  }
}

/** A cell is a single line of Markdown, and this is how everybody breaks it. */
function withLineBreaks(tokens: readonly Token[]): readonly Token[] {
  return tokens.map((token) =>
    token.type === 'html' && /^<br\s*\/?>$/i.test(token.raw.trim()) ? { type: 'br', raw: token.raw } : token,
  )
}

interface TableProps {
  readonly table: Tokens.Table
  readonly cell: (cell: Tokens.TableCell) => ReactNode
}

function Table({ table, cell }: TableProps) {
  const row = (cells: readonly Tokens.TableCell[], Cell: 'td' | 'th') => (
    <tr>
      {cells.map((each, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
        <Cell key={index} style={{ textAlign: each.align ?? 'start' }}>
          {cell(each)}
        </Cell>
      ))}
    </tr>
  )
  return (
    <div className={styles.table}>
      <table>
        <thead>{row(table.header, 'th')}</thead>
        <tbody>
          {table.rows.map((cells, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
            <Fragment key={index}>{row(cells, 'td')}</Fragment>
          ))}
        </tbody>
      </table>
    </div>
  )
}

interface LinkProps {
  readonly url: string
  readonly onOpenLink: LinkOpener
  readonly children: ReactNode
}

function Link({ url, onOpenLink, children }: LinkProps) {
  const parsed = URL.parse(url)
  if (!onOpenLink || !parsed || !/^https?:$/.test(parsed.protocol)) return children
  return (
    <a
      href={parsed.href}
      title={parsed.href}
      onClick={(event) => {
        event.preventDefault()
        onOpenLink(parsed.href)
      }}
    >
      {children}
    </a>
  )
}
