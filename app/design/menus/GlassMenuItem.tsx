import { Check, ChevronRight } from 'lucide-react'
import type { CSSProperties, ReactNode } from 'react'
import { MenuItem } from 'react-aria-components/Menu'
import styles from './GlassMenuItem.module.css'
import { cancelPress } from './held_press.ts'
import type { MenuAction } from './menu_entry.ts'

interface ItemHandlers {
  readonly onChoose: () => void
  readonly onChooseSecondary?: (() => void) | undefined
}

interface GlassMenuRowProps extends ItemHandlers {
  readonly entry: MenuAction
  readonly isExpanded: boolean
}

export function GlassMenuRow({ entry, isExpanded, ...handlers }: GlassMenuRowProps) {
  const { subtitle, rowHeight = 44, titleMaxLines = 2, subtitleMaxLines = 1 } = entry
  const hasSubmenu = Boolean(entry.children?.length)
  const trailing = hasSubmenu ? <ChevronRight aria-hidden size={18} /> : entry.trailing
  return (
    <Item
      {...handlers}
      entry={entry}
      className={styles.row}
      style={
        {
          minHeight: rowHeight,
          '--title-lines': titleMaxLines,
          '--subtitle-lines': subtitleMaxLines,
        } as CSSProperties
      }
      semantics={{
        ...(hasSubmenu && { 'aria-haspopup': 'menu', 'aria-expanded': isExpanded }),
        ...(entry.selected && { role: 'menuitemradio', 'aria-checked': true }),
        ...(entry.isOn !== undefined && { role: 'menuitemcheckbox', 'aria-checked': entry.isOn }),
      }}
    >
      <Leading {...entry} />
      <span className={styles.texts}>
        <Title {...entry} />
        {subtitle && <span className={styles.subtitle}>{subtitle}</span>}
      </span>
      {(trailing !== undefined || entry.selected) && (
        <span className={styles.trailing}>
          {entry.selected && <Check aria-hidden size={18} />}
          {trailing}
        </span>
      )}
    </Item>
  )
}

function Title({ title, titleLead = '', titleMaxLines }: MenuAction) {
  if (titleLead === '')
    return <span className={titleMaxLines === 1 ? styles.oneLine : styles.title}>{title}</span>
  return (
    <span className={styles.titleParts}>
      <span>{titleLead}</span>
      <span>{title.slice(titleLead.length)}</span>
    </span>
  )
}

type FooterButton = Pick<MenuAction, 'id' | 'title' | 'icon' | 'leading' | 'enabled'>

export function GlassMenuFooterButton({
  entry,
  ...handlers
}: ItemHandlers & { readonly entry: FooterButton }) {
  return (
    <Item {...handlers} entry={entry} className={styles.footerButton}>
      <Leading {...entry} />
      <span className={styles.footerTitle}>{entry.title}</span>
    </Item>
  )
}

function Leading({ icon: Icon, leading = Icon && <Icon aria-hidden size={20} /> }: FooterButton) {
  return leading ? <span className={styles.leading}>{leading}</span> : null
}

interface ItemProps extends ItemHandlers {
  readonly entry: FooterButton & Pick<MenuAction, 'destructive' | 'tapOnly' | 'isNote'>
  readonly className: string | undefined
  readonly style?: CSSProperties
  readonly semantics?: object
  readonly children: ReactNode
}

function Item({ entry, className = '', style, semantics, onChoose, onChooseSecondary, children }: ItemProps) {
  return (
    <MenuItem
      id={entry.id}
      textValue={entry.title}
      isDisabled={entry.enabled === false || entry.isNote === true}
      className={`${styles.item} ${className}`}
      {...(style && { style })}
      data-testid={entry.id}
      data-destructive={entry.destructive || undefined}
      data-note={entry.isNote || undefined}
      data-tap-only={entry.tapOnly || undefined}
      onAction={onChoose}
      onContextMenu={(event) => {
        if (!onChooseSecondary || entry.enabled === false) return
        cancelPress(event.nativeEvent as PointerEvent)
        onChooseSecondary()
      }}
      render={(props) => <div {...(props as object)} {...semantics} />}
    >
      {children}
    </MenuItem>
  )
}
