import type { CSSProperties, ReactNode } from 'react'
import { glassProperties } from './glass_style.ts'

interface GlassScopeProps {
  /** Another transparency than the window's, from 0 for the most tinted to 1 for the clearest glass. */
  readonly transparency?: number
  /** Cheap flat glass, while this part of the window moves. It holds for every scope inside too. */
  readonly flat?: boolean
  readonly children: ReactNode
}

/** Lets the glass in one part of the window differ from the rest. */
export function GlassScope({ transparency, flat = false, children }: GlassScopeProps) {
  const style = {
    display: 'contents',
    ...(transparency !== undefined && glassProperties(transparency)),
    ...(flat && { '--glass-depth': 0 }),
  } as CSSProperties
  return <div style={style}>{children}</div>
}
