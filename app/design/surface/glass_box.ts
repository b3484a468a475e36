import type { CSSProperties } from 'react'
import styles from './glass_box.module.css'

export interface BoxLook {
  /** Any CSS colour, as all colours here. */
  readonly fillColour?: string | undefined
  /** Takes the place of the fill. A box with a gradient never turns to glass. */
  readonly gradient?: string | undefined
  readonly borderColour?: string | undefined
  readonly borderWidth?: number | undefined
  readonly cornerRadius?: number | string | undefined
  readonly shadow?: string | undefined
  /** Tints the glass; `transparent` keeps this box from turning to glass. */
  readonly glassColour?: string | undefined
  /** What happens to the picture behind a translucent fill, such as `blur(14px)`. Glass has a blur of its own. */
  readonly backdropFilter?: string | undefined
}

/**
 * Class and style that paint an element as described in the classic style and turn it to glass in the liquid
 * one; for elements that come from the headless library. All others take `GlassDecoratedBox`.
 */
export function glassBox({
  fillColour,
  gradient,
  borderColour,
  borderWidth = 1,
  cornerRadius = 0,
  shadow,
  glassColour,
  backdropFilter,
}: BoxLook): { className: string; style: CSSProperties } {
  const turnsToGlass = !gradient && glassColour !== 'transparent'
  return {
    className: [styles.box, turnsToGlass && styles.glass, glassColour && styles.tinted]
      .filter(Boolean)
      .join(' '),
    style: {
      borderRadius: cornerRadius,
      ...(shadow && { '--box-shadow': shadow }),
      ...((gradient ?? fillColour) && { '--box-fill': gradient ?? fillColour }),
      ...(borderColour && { '--box-border': `${borderWidth}px solid ${borderColour}` }),
      ...(glassColour && { '--box-tint': glassColour }),
      ...(backdropFilter && { '--box-backdrop-filter': backdropFilter }),
    } as CSSProperties,
  }
}
