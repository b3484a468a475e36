import { buttonsSection } from '../buttons/buttons.gallery.tsx'
import { cardsSection } from '../pieces/cards.gallery.tsx'
import { piecesSection } from '../pieces/pieces.gallery.tsx'
import { surfacesSection } from '../surface/surfaces.gallery.tsx'
import type { GallerySection } from './gallery_section.tsx'

export const sections: readonly GallerySection[] = [
  surfacesSection,
  buttonsSection,
  piecesSection,
  cardsSection,
]
