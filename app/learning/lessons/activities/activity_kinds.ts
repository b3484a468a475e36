import { Compass, Flag, GalleryVerticalEnd, ListOrdered, type LucideIcon, SquareCheckBig } from 'lucide-react'
import type { LearningActivityContent } from '../../../../protocol/learning/activities.ts'
import type { Texts } from '../../../l10n/l10n.ts'

interface ActivityKind {
  readonly icon: LucideIcon
  readonly label: string
}

export function activityKind(content: LearningActivityContent, texts: Texts['unitStudy']): ActivityKind {
  switch (content.tag) {
    case 'recall':
      return { icon: GalleryVerticalEnd, label: texts.recall }
    case 'choice':
      return { icon: SquareCheckBig, label: texts.choice }
    case 'fillBlank':
      return { icon: SquareCheckBig, label: texts.blank }
    case 'matching':
      return { icon: SquareCheckBig, label: texts.matching }
    case 'ordering':
      return { icon: ListOrdered, label: texts.ordering }
    case 'procedure':
      return { icon: ListOrdered, label: texts.procedure }
    case 'written':
      return content.transfer
        ? { icon: Compass, label: texts.transfer }
        : { icon: Flag, label: texts.capstone }
  }
}
