import { useEffect } from 'react'
import {
  INSPECTOR_CATEGORIES,
  INSPECTOR_TABS,
  INSPECTOR_TABS_BY_CLIP_TYPE,
  type InspectorTab,
} from '@/common/panels'
import type { ClipType } from '@/common/project'
import { createStore } from '@/common/store'
import { type InspectorRequest, useEditorView, useStoreSelector } from '@/ui/editor/state'
import { sectionsAt } from '../sections/registry'

const SUBTABS: Record<string, readonly InspectorTab[]> = INSPECTOR_TABS

const allCategories = INSPECTOR_CATEGORIES.map(({ id }) => id)

function categoriesOf(type: ClipType): string[] {
  const filled = (ids: readonly string[]) => ids.filter((id) => sectionsAt(type, id).length > 0)
  const own = filled(INSPECTOR_TABS_BY_CLIP_TYPE[type] ?? allCategories)
  return own.length > 0 ? own : filled(['video'])
}

interface ChosenPlace {
  category: string
  tab?: string
}

/** What the inspector was last asked to show; it outlives the selection of another clip, and a look at another panel. */
const chosenPlace = createStore<ChosenPlace>({ category: '' })

/** A request counts once, not again whenever the inspector comes back. */
let answered: InspectorRequest | null = null

export function useChosenPlace(clipId: string | undefined) {
  const chosen = useStoreSelector(chosenPlace)
  const request = useEditorView((view) => view.inspectorRequest)
  useEffect(() => {
    if (!request || request === answered) return
    if (request.whileSelected) return
    answered = request
    if (request.category) chosenPlace.set({ category: request.category, tab: request.tab })
  }, [request])
  const isLent = request?.category && request !== answered && request.whileSelected === clipId
  return {
    chosen: isLent ? { category: request.category!, tab: request.tab } : chosen,
    choose(category: string, tab?: string) {
      answered = request
      chosenPlace.set({ category, tab })
    },
  }
}

/** How long an animation takes is set in the same way for pictures and titles, but the animations are others. */
const TIMING = /Timing$/

/** Whether a kind of clip has any of these sections, wherever it shows them. */
export function hasSectionOf(type: ClipType, sections: ReturnType<typeof sectionsAt>): boolean {
  const own = new Set(
    categoriesOf(type)
      .flatMap((category) => sectionsAt(type, category))
      .map(({ Section }) => Section),
  )
  return sections.some(({ id, Section }) => !TIMING.test(id) && own.has(Section))
}

export function placeFor(type: ClipType, { category: wanted, tab: wantedTab }: ChosenPlace) {
  const categories = categoriesOf(type)
  const category = categories.includes(wanted) ? wanted : (categories[0] ?? '')
  const subtabs = (SUBTABS[category] ?? []).filter(({ id }) => sectionsAt(type, category, id).length > 0)
  const tab = subtabs.find(({ id }) => id === wantedTab)?.id ?? subtabs[0]?.id
  return { categories, category, subtabs, tab }
}
