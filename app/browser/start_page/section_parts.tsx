import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { GlassDecoratedBox } from '../../design/surface/GlassDecoratedBox.tsx'
import styles from './section_parts.module.css'

export function SectionTitle({ icon: Icon, title }: { readonly icon: LucideIcon; readonly title: string }) {
  return (
    <h2 className={styles.title}>
      <Icon aria-hidden size={20} />
      {title}
    </h2>
  )
}

/** Lets a little of the background through. */
export function SectionCard({ children }: { readonly children: ReactNode }) {
  return (
    <GlassDecoratedBox
      cornerRadius={20}
      fillColour="color-mix(in srgb, var(--base-surface) 64%, transparent)"
      borderColour="light-dark(rgb(255 255 255 / 55%), rgb(255 255 255 / 8%))"
      shadow="0 5px 14px light-dark(rgb(0 0 0 / 6%), transparent)"
      backdropFilter="blur(calc(18px * var(--glass-depth)))"
    >
      {children}
    </GlassDecoratedBox>
  )
}
