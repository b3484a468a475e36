import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { CircleIconButton } from '../../design/buttons/CircleIconButton.tsx'
import { RadialGlowBackground } from '../../design/surface/RadialGlowBackground.tsx'
import styles from './AccountPageFrame.module.css'

interface AccountPageFrameProps {
  /** An `AccountBarButton` at each end. */
  readonly leading: ReactNode
  readonly trailing?: ReactNode
  /** Stands below everything, however far the content scrolls. */
  readonly dock?: ReactNode
  /** Content that scrolls by itself takes the whole page. */
  readonly scrollable?: boolean
  /** The test id of the element that scrolls. */
  readonly scrollTestId?: string
  readonly children: ReactNode
  readonly 'data-testid': string
}

/** A page of the account: soft lights behind its content, two buttons above it. */
export function AccountPageFrame({
  leading,
  trailing,
  dock,
  scrollable = true,
  scrollTestId,
  children,
  ...rest
}: AccountPageFrameProps) {
  return (
    <div {...rest} className={styles.page}>
      <div className={styles.backdrop}>
        <RadialGlowBackground baseColor="var(--account-background)" glows={glows} />
      </div>
      <header className={styles.bar}>
        {leading}
        {trailing}
      </header>
      {scrollable ? (
        <main className={styles.scroll} data-testid={scrollTestId}>
          {children}
        </main>
      ) : (
        children
      )}
      {dock && <footer className={styles.dock}>{dock}</footer>}
    </div>
  )
}

interface AccountBarButtonProps {
  readonly icon: LucideIcon
  readonly tooltip: string
  readonly onPressed: (() => void) | undefined
  readonly 'data-testid': string
}

export function AccountBarButton(props: AccountBarButtonProps) {
  return <CircleIconButton {...props} size={48} iconSize={24} background="transparent" />
}

const glows = [
  glow([-0.76, -0.9], '243 217 167'),
  glow([0.8, -0.64], '220 232 241'),
  glow([-0.06, -0.4], '244 229 213'),
]

function glow(alignment: readonly [number, number], colour: string) {
  const centerColor = `light-dark(rgb(${colour} / 50%), rgb(${colour} / 12%))`
  return { alignment, radiusFactor: 0.88, centerColor, edgeColor: `rgb(${colour} / 0%)` }
}
