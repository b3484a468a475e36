import type { OverlayRequest } from '../overlays/overlay_stack.ts'
import { HeroPage, type HeroPageOptions } from './HeroPage.tsx'
import type { HeroLink } from './hero_link.ts'
import { presentPage } from './pages.ts'

/**
 * Opens a page out of a card, a tile or whatever else an anchor surrounds, and closes it back into that. Resolves when it
 * is there again, with what the page was closed with:
 *
 *     const [link] = useState(() => new HeroLink())
 *     const open = () => openHeroPage(link, (page) => <Notebook onDone={page.close} />)
 *     return <HeroAnchor link={link} shape={{ radius: 18 }}><NotebookCard onTap={open} /></HeroAnchor>
 *
 * The anchor may go meanwhile: then the page fades. With reduced motion it is simply there.
 */
export function openHeroPage<Result = void>(
  link: HeroLink,
  render: OverlayRequest<Result>['render'],
  options: HeroPageOptions = {},
): Promise<Result | undefined> {
  const { source, release } = link.claim()
  return presentPage<Result>(source.stack, {
    presentation: 'heroPage',
    barrierColour: 'transparent',
    render: (modal) => (
      <HeroPage {...{ link, source, release, options }} modal={modal as never} render={render as never} />
    ),
  })
}
