import { heroKeyOfSection } from '../kit/hero_pictures.ts'
import { PicturedPage } from '../kit/PicturedPage.tsx'
import type { SectionPlace } from '../study_pages.tsx'
import { SectionStudyScreen } from './SectionStudyScreen.tsx'

/** Of the page on the section's card, in `UnitRow`. */
const cardSize = { width: 80, height: 96 }

/** From elsewhere than its card, which shows it from then on all the same. */
export function OpenedSection(place: SectionPlace) {
  return (
    <PicturedPage size={() => cardSize} pictureKey={heroKeyOfSection(place)}>
      <SectionStudyScreen {...place} />
    </PicturedPage>
  )
}
