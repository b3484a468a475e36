import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useBackHandler } from '../overlays/glass_modal_scope.ts'
import { LayerStack } from '../overlays/LayerStack.tsx'
import { GlassModalStack } from '../overlays/overlay_stack.ts'
import styles from './PageNavigator.module.css'
import { NavigatorScope, pageBarrierColour } from './pages.ts'

interface NavigatorPage {
  readonly key: string
  readonly content: ReactNode
}

interface PageNavigatorProps {
  /** From the first to the one shown: one more opens it, one less closes it. */
  readonly pages: readonly [NavigatorPage, ...NavigatorPage[]]
  /** Back on a further page; take it out of `pages`. */
  readonly onPop?: (key: string) => void
}

/** A part of the window, such as a panel or a wizard, with pages of its own. */
export function PageNavigator({ pages: [first, ...further], onPop }: PageNavigatorProps) {
  const [stack] = useState(() => new GlassModalStack())
  const [isCovered, setIsCovered] = useState(false)
  const openKeys = useRef<readonly string[]>([])
  const pop = useEffectEvent((key: string) => onPop?.(key))
  useBackHandler(isCovered ? () => void stack.handleBack() : undefined)

  useLayoutEffect(() => {
    const keys = further.map(({ key }) => key)
    for (const key of openKeys.current) if (!keys.includes(key)) stack.close(key)
    openKeys.current = keys
    for (const { key, content } of further) {
      void stack.present({
        id: key,
        presentation: 'page',
        barrierColour: pageBarrierColour,
        onBack: () => pop(key),
        render: () => content,
      })
    }
  })

  return (
    <div className={styles.navigator}>
      <NavigatorScope value={stack}>
        <LayerStack stack={stack} onCoveredChange={setIsCovered}>
          <div key={first.key} className={styles.first}>
            {first.content}
          </div>
        </LayerStack>
      </NavigatorScope>
    </div>
  )
}
