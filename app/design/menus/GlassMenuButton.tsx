import { type Atom, atom } from 'jotai'
import type { LucideIcon } from 'lucide-react'
import {
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { store } from '../../platform/store.ts'
import { CircleIconButton } from '../buttons/CircleIconButton.tsx'
import { useBackHandler } from '../overlays/glass_modal_scope.ts'
import { type MenuAnchors, placeButtonMenu } from './menu_placement.ts'
import type { GlassMenuContent } from './menu_rows.ts'
import { OpenGlassMenu } from './open_glass_menu.tsx'
import { openOnHold } from './open_on_hold.ts'

interface GlassMenuButtonProps extends GlassMenuContent, MenuAnchors {
  /** What the menu offers, when nobody has to know it before the menu opens. */
  readonly contentProvider?: Atom<GlassMenuContent>
  /** A round button with this icon and name. */
  readonly icon?: LucideIcon
  readonly label?: string
  readonly 'data-testid'?: string
  /** Any other button: one element that calls `open` when it is pressed. */
  readonly triggerBuilder?: (open: () => void) => ReactNode
  /** The pointer that presses the button may slide onto a row and lift there. */
  readonly dragSelect?: boolean
  /** The button keeps its place but is not seen. */
  readonly hideTrigger?: boolean
  readonly onOpenChanged?: ((isOpen: boolean) => void) | undefined
  /** The menu has gone from the screen. */
  readonly onClosed?: (() => void) | undefined
  /** Takes Back while the menu is closed. */
  readonly onBackWhileClosed?: (() => void) | undefined
}

const dragHoldMs = 150

/**
 * A button with a menu, which follows its entries while it is open.
 *
 *     <GlassMenuButton
 *       icon={Ellipsis}
 *       label={texts.more}
 *       buttonAnchor="bottomRight"
 *       entries={[{ id: 'rename', title: texts.rename, icon: Pencil, onSelected: rename }]}
 *     />
 */
export function GlassMenuButton(props: GlassMenuButtonProps) {
  const { contentProvider, triggerBuilder, dragSelect = false, hideTrigger = false } = props
  const holder = useRef<HTMLSpanElement>(null)
  const menu = useRef<OpenGlassMenu>(undefined)
  const [isOpen, setIsOpen] = useState(false)
  // An open menu asks for what holds now, not for what held when it opened.
  const [latest] = useState(() => atom(props))
  useLayoutEffect(() => store.set(latest, props))
  useBackHandler(props.onBackWhileClosed)
  useMenuSemantics(holder, isOpen)

  const changeTo = (isNowOpen: boolean) => {
    setIsOpen(isNowOpen)
    store.get(latest).onOpenChanged?.(isNowOpen)
  }
  const toggle = () => {
    if (menu.current) {
      void menu.current.dismiss()
      return
    }
    // Under another screen it stays shut, whoever asks.
    if (!holder.current || holder.current.closest('[inert]')) return
    menu.current = new OpenGlassMenu({
      name: 'VexlanGlassMenu',
      contentProvider: contentProvider ?? latest,
      anchor: () => holder.current?.firstElementChild?.getBoundingClientRect(),
      place: (...boxes) => placeButtonMenu(...boxes, store.get(latest)),
      onClosing() {
        menu.current = undefined
        changeTo(false)
      },
    })
    void menu.current.result.then(() => store.get(latest).onClosed?.())
    changeTo(true)
    return menu.current
  }

  useEffect(() => () => menu.current?.close(), [])
  const openByPress = useEffectEvent(toggle)
  useEffect(() => {
    if (!dragSelect || !holder.current) return
    return openOnHold(holder.current, { holdMs: dragHoldMs, open: openByPress })
  }, [dragSelect])

  return (
    <span ref={holder} style={{ display: 'contents', visibility: hideTrigger ? 'hidden' : undefined }}>
      {triggerBuilder?.(toggle)}
      {!triggerBuilder && props.icon && (
        <CircleIconButton
          icon={props.icon}
          tooltip={props.label ?? ''}
          data-testid={props['data-testid']}
          onPressed={toggle}
        />
      )}
    </span>
  )
}

/** Whatever the button is, a screen reader says that it has a menu. */
function useMenuSemantics(holder: RefObject<HTMLElement | null>, isOpen: boolean): void {
  useLayoutEffect(() => {
    const button = holder.current?.querySelector('[role="button"], button')
    button?.setAttribute('aria-haspopup', 'menu')
    button?.setAttribute('aria-expanded', `${isOpen}`)
  })
}
