import { Search, X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { GlassSearchField } from '../controls/GlassSearchField.tsx'
import { easeOutCubic, linear, useAnimatedValue, useMotionStyle, useWhile } from '../motion/motion.ts'
import { useBackHandler } from './glass_modal_scope.ts'
import styles from './SearchOverlay.module.css'

interface SearchOverlayProps {
  /** None while nobody searches. */
  readonly query: string | undefined
  readonly onChanged: (query: string) => void
  /** Asks for the end of the search: set `query` to none. */
  readonly onCancel: () => void
  /** Enter was pressed in the field, which has given the keyboard back. */
  readonly onSubmitted?: () => void
  readonly placeholder: string
  readonly clearLabel: string
  readonly cancelLabel: string
  /** Every element's key begins with it. */
  readonly keyPrefix: string
  /** What is searched. Another one starts the search anew. */
  readonly identity: unknown
  readonly chromeKey?: string
  readonly enabled?: boolean
  readonly showEmpty?: boolean
  readonly emptyText: string
  /** The screen's own top part, which gives way to the search. */
  readonly children: ReactNode
}

/** Lies over a screen and turns it into a search of itself. */
export function SearchOverlay({
  query,
  onChanged,
  onCancel,
  onSubmitted,
  placeholder,
  clearLabel,
  cancelLabel,
  keyPrefix,
  identity,
  chromeKey = `${keyPrefix}-chrome`,
  enabled = true,
  showEmpty = false,
  emptyText,
  children,
}: SearchOverlayProps) {
  const isActive = query !== undefined
  const input = useRef<HTMLInputElement>(null)
  const [text, setText] = useQueryText(query, identity)
  const reveal = useAnimatedValue(0)
  const isRevealed = useWhile(reveal, (value) => value > 0)
  const chromeMotion = useMotionStyle([reveal], (value) => {
    const shown = easeOutCubic(value)
    return shown === 0
      ? { translate: 'none', opacity: '' }
      : { translate: `0 ${-44 * shown}px`, opacity: 1 - shown }
  })
  const scrimMotion = useMotionStyle([reveal], (value) => ({ opacity: 0.12 * easeOutCubic(value) }))
  const barMotion = useMotionStyle([reveal], (value) => {
    const shown = easeOutCubic(value)
    return { translate: `0 ${20 * (1 - shown)}px`, '--glass-fade': shown }
  })

  const focusInput = useEffectEvent(() => {
    if (enabled) input.current?.focus({ preventScroll: true })
  })
  useLayoutEffect(() => {
    if (!isActive) return
    const opener = document.activeElement
    return () => {
      // The opener answers again only once the whole change is drawn.
      queueMicrotask(() => opener instanceof HTMLElement && opener.focus({ preventScroll: true }))
    }
  }, [isActive])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another thing to search starts the way in anew
  useLayoutEffect(() => {
    if (!isActive) {
      void reveal.animateTo(0, { durationMs: 260 * reveal.value, curve: linear })
      return
    }
    reveal.set(0)
    void reveal.animateTo(1, { durationMs: 260, curve: linear })
    focusInput()
  }, [isActive, identity, reveal])
  useEffect(() => {
    if (!enabled) input.current?.blur()
  }, [enabled])
  useBackHandler(isActive ? onCancel : undefined)

  const change = (changed: string) => {
    setText(changed)
    onChanged(changed)
  }
  return (
    <div className={styles.overlay}>
      {isActive && !query && (
        <div
          aria-hidden
          className={styles.dismissBarrier}
          data-testid={`${keyPrefix}-dismiss-barrier`}
          onClick={onCancel}
        />
      )}
      {!query && isRevealed && (
        <div ref={scrimMotion} className={styles.scrim} data-testid={`${keyPrefix}-scrim`} />
      )}
      <div
        ref={chromeMotion}
        className={styles.chrome}
        inert={isActive}
        data-gives-way={isRevealed || undefined}
        data-testid={chromeKey}
      >
        {children}
      </div>
      {showEmpty && (
        <div role="status" className={styles.empty} data-testid={`${keyPrefix}-empty`}>
          <Search aria-hidden size={54} />
          {emptyText}
        </div>
      )}
      {(isActive || isRevealed) && (
        <search
          ref={barMotion}
          className={styles.bar}
          inert={!isActive || !enabled}
          data-glass-fading
          data-testid={`${keyPrefix}-bar`}
        >
          <GlassSearchField
            ref={input}
            className={styles.field ?? ''}
            height={52}
            iconSize={24}
            iconColour="var(--foreground)"
            fillColour="var(--raised-surface)"
            shadow="none"
            placeholder={placeholder}
            clearLabel={clearLabel}
            value={text}
            onChanged={change}
            onSubmitted={() => {
              input.current?.blur()
              onSubmitted?.()
            }}
            inputKey={`${keyPrefix}-input`}
            clearKey={`${keyPrefix}-clear`}
          />
          <GlassActionButton
            icon={X}
            iconSize={24}
            width={52}
            height={52}
            cornerRadius={26}
            borderColour="color-mix(in srgb, var(--foreground) 12%, transparent)"
            aria-label={cancelLabel}
            data-testid={`${keyPrefix}-cancel`}
            onPressed={onCancel}
          />
        </search>
      )}
    </div>
  )
}

/** What the field shows: every key at once, and the owner's query whenever that says something else. */
function useQueryText(query: string | undefined, identity: unknown): [string, (text: string) => void] {
  const [text, setText] = useState(query ?? '')
  const [seen, setSeen] = useState({ query, identity })
  if (seen.query !== query || seen.identity !== identity) {
    setSeen({ query, identity })
    if (query !== undefined) setText(query)
    else if (seen.identity !== identity) setText('')
  }
  return [text, setText]
}
