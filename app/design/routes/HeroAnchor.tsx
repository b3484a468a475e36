import { useAtomValue } from 'jotai'
import { type ComponentProps, type ReactNode, useContext, useLayoutEffect, useRef } from 'react'
import type { HeroLink } from './hero_link.ts'
import { type HeroShape, plainShape } from './hero_shapes.ts'
import { NavigatorScope } from './pages.ts'

interface HeroAnchorProps extends ComponentProps<'div'> {
  readonly link: HeroLink
  /** Corners and shadow of what is inside. */
  readonly shape?: Partial<HeroShape>
  /** Seen in the shape while it moves, in place of the children. */
  readonly flyingContent?: ReactNode
}

/** Around a card or tile that a page opens out of: see `openHeroPage`. */
export function HeroAnchor({ link, shape, flyingContent, style, children, ...rest }: HeroAnchorProps) {
  const element = useRef<HTMLDivElement>(null)
  const stack = useContext(NavigatorScope)
  const isOpen = useAtomValue(link.isOpenProvider)
  useLayoutEffect(() =>
    link.attach({
      element: element.current as HTMLElement,
      shape: { ...plainShape, ...shape },
      content: flyingContent ?? children,
      stack,
    }),
  )
  return (
    <div
      data-testid="liquid-hero-anchor-visibility"
      {...rest}
      ref={element}
      style={{ ...style, visibility: isOpen ? 'hidden' : undefined }}
    >
      {children}
    </div>
  )
}
