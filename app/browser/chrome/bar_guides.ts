import { ArrowLeftRight, ArrowUp, BookOpen, Settings, Share } from 'lucide-react'
import type { FeatureGuide } from '../../feature_guides/FeatureGuideTarget.tsx'
import { currentTranslations } from '../../l10n/l10n.ts'

const texts = () => currentTranslations().featureGuides

export const browserMenuGuide: FeatureGuide = {
  key: 'browser_menu',
  title: () => texts().browserMenu.title,
  body: () => texts().browserMenu.description,
  icons: [Share, BookOpen, Settings],
  placement: 'above',
  sideMargin: 22,
}

export const browserGesturesGuide: FeatureGuide = {
  key: 'browser_gestures',
  title: () => texts().browserGestures.title,
  body: () => texts().browserGestures.description,
  icons: [ArrowLeftRight, ArrowUp],
  placement: 'above',
  sideMargin: 16,
}
