import { buttonsSection } from '../buttons/buttons.gallery.tsx'
import type { GallerySection } from './gallery_section.tsx'

export const sections: readonly GallerySection[] = [buttonsSection]
