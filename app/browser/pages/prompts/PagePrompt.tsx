import { Globe } from 'lucide-react'
import { type ComponentProps, createContext, type ReactNode, useContext } from 'react'
import { type GlassAlertAction, GlassAlertDialog } from '../../../design/overlays/GlassAlertDialog.tsx'
import { useNoticed } from '../../../design/press/noticed.ts'
import { pair } from '../../../l10n/l10n.ts'
import styles from './PagePrompt.module.css'

/** Set where the person may have had enough of the page's questions. */
export const EndQuestions = createContext<(() => void) | undefined>(undefined)

interface PagePromptProps {
  readonly testId: string
  readonly title: string
  readonly children: ReactNode
  readonly refuse?: GlassAlertAction
  readonly accept: GlassAlertAction
  /** Accepting lets the page do what it may not do by itself. */
  readonly givesAccess?: boolean
}

/** The frame of everything that a page asks. The words in it are ours; a page's own stand in `PageText`. */
export function PagePrompt({ testId, title, children, refuse, accept, givesAccess }: PagePromptProps) {
  const isNoticed = useNoticed()
  const endQuestions = useContext(EndQuestions)
  const end = {
    label: pair('不再显示此网页的提示', 'No More Dialogs from This Page'),
    testId: 'browser-web-end-dialogs',
    onPressed: endQuestions,
  }
  const actions = [
    ...(endQuestions ? [end] : []),
    ...(refuse ? [refuse] : []),
    isNoticed || !givesAccess ? accept : { ...accept, onPressed: undefined },
  ]
  return (
    <div className={styles.prompt} data-testid={testId}>
      <GlassAlertDialog title={title} actions={actions}>
        <div className={styles.content}>{children}</div>
      </GlassAlertDialog>
    </div>
  )
}

interface AskingSiteProps {
  readonly host: string
  /** Of the page, where that may not be in sight. */
  readonly title?: string | undefined
}

export function AskingSite({ host, title }: AskingSiteProps) {
  return (
    <p className={styles.site}>
      <Globe aria-hidden size={16} />
      <span>
        {title && <bdi className={styles.pageTitle}>{title}</bdi>}
        <bdi>{host}</bdi>
      </span>
    </p>
  )
}

const longestText = 2000

/** What a page says, told apart from what we say. */
export function PageText({ children }: { children: string }) {
  const text = children.length > longestText ? `${children.slice(0, longestText).trimEnd()}…` : children
  return (
    <p className={styles.text} dir="auto">
      {text}
    </p>
  )
}

interface PromptFieldProps extends Omit<ComponentProps<'input'>, 'onChange' | 'onSubmit'> {
  readonly label?: string
  readonly onChanged: (text: string) => void
  readonly onSubmit: () => void
}

export function PromptField({ label, onChanged, onSubmit, ...rest }: PromptFieldProps) {
  return (
    <input
      enterKeyHint="done"
      autoComplete="off"
      spellCheck={false}
      {...rest}
      aria-label={label}
      placeholder={label}
      className={styles.field}
      onChange={(event) => onChanged(event.target.value)}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
        event.preventDefault()
        onSubmit()
      }}
    />
  )
}
