import { type CSSProperties, useLayoutEffect, useState } from 'react'
import { LetterAvatar } from '../../design/pieces/LetterAvatar.tsx'
import styles from './ExtensionIcon.module.css'

/** What an extension writes over its icon. Colours are those of CSS. */
export interface ExtensionBadge {
  readonly text: string
  readonly background?: string | undefined
  readonly colour?: string | undefined
}

interface ExtensionIconProps {
  readonly id: string
  readonly name: string
  readonly icon: Uint8Array
  readonly size?: number
  readonly badge?: ExtensionBadge | undefined
  /** With a ground of its own. */
  readonly framed?: boolean
}

/** Where there is no picture stands the first letter of the name, on a colour that the extension always has. */
export function ExtensionIcon({ id, name, icon, size = 20, badge, framed = false }: ExtensionIconProps) {
  const source = useAddressOf(icon)
  const [failed, setFailed] = useState<string>()
  const hasBadge = badge !== undefined && badge.text !== ''
  const isShown = source !== undefined && source !== failed
  return (
    <span
      role="img"
      aria-label={hasBadge ? `${name}, ${badge.text}` : name}
      className={styles.icon}
      data-framed={framed || undefined}
      data-testid={`extension-icon-${id}`}
      style={
        {
          width: size,
          height: size,
          '--radius': `${size * (framed ? 3 / 11 : 0.2)}px`,
        } as CSSProperties
      }
    >
      {isShown ? (
        <img src={source} alt="" draggable={false} onError={() => setFailed(source)} />
      ) : (
        <Letter {...{ id, name, size, framed }} />
      )}
      {hasBadge && (
        <span
          className={styles.badge}
          data-testid={`extension-badge-${id}`}
          style={{ maxWidth: size + 12, background: badge.background, color: badge.colour }}
        >
          {badge.text}
        </span>
      )}
    </span>
  )
}

function useAddressOf(icon: Uint8Array): string | undefined {
  const [source, setSource] = useState<string>()
  useLayoutEffect(() => {
    if (icon.length === 0) return setSource(undefined)
    const type = icon[0] === 0x3c ? 'image/svg+xml' : ''
    const address = URL.createObjectURL(new Blob([icon as Uint8Array<ArrayBuffer>], { type }))
    setSource(address)
    return () => URL.revokeObjectURL(address)
  }, [icon])
  return source
}

const hues = [18, 38, 150, 182, 222, 267, 324]

function Letter({
  id,
  name,
  size,
  framed,
}: Required<Pick<ExtensionIconProps, 'id' | 'name' | 'size' | 'framed'>>) {
  const hue = hues[[...id].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 9973, 0) % hues.length]
  const [first] = new Intl.Segmenter().segment(name.trim())
  const letter = first?.segment.toUpperCase() ?? '?'
  // Small, a pale ground would be lost among the toolbar's icons.
  if (!framed) return <LetterAvatar letters={letter} size={size} colour={`hsl(${hue} 42% 42%)`} />
  return (
    <span className={styles.letter} style={{ '--hue': hue } as CSSProperties} aria-hidden>
      {letter}
    </span>
  )
}
