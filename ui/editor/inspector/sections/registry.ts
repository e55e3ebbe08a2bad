import type { ComponentType } from 'react'
import type { ClipType } from '@/common/project'
import { EffectsStackSection } from '../effects/effects-stack-section'
import { TransformSection } from './transform-section'

export interface InspectorSection {
  id: string
  /** A category, for text and shape clips their marker. */
  category: string
  /** A tab inside of the category. */
  tab?: string
  clipTypes?: readonly ClipType[]
  Section: ComponentType
}

/** What the inspector shows, and where. Tabs without a section do not appear. */
export const INSPECTOR_SECTIONS: readonly InspectorSection[] = [
  { id: 'transform', category: 'video', tab: 'simple', Section: TransformSection },
  { id: 'effects', category: 'video', tab: 'effekte', Section: EffectsStackSection },
]

export const sectionsAt = (clipType: ClipType, category: string, tab?: string) =>
  INSPECTOR_SECTIONS.filter(
    (entry) =>
      entry.category === category &&
      (tab === undefined || entry.tab === undefined || entry.tab === tab) &&
      (!entry.clipTypes || entry.clipTypes.includes(clipType)),
  )
