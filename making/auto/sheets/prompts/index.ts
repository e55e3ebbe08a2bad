/*
 * Chooses the prompt for one view of an entity, and names the views that have to be drawn before
 * it. Those dependencies set the order of work: a character starts with the master, then comes the
 * turnaround, then the single sides; an object starts with the turnaround, and its master follows.
 * Places start with a master from which each direction is drawn. The other exports pass on wording
 * for callers that don't go view by view.
 */
import type { Entity, StyleBible } from '@/making/script'
import { studioStyle } from '../../prompts/look'
import { type PackView, TURNAROUND_FIGURES } from '../views'
import { characterMasterPrompt, characterTurnaroundPrompt, characterViewPrompt, groupPrompt } from './people'
import { environmentDirectionPrompt, environmentMasterPrompt, type PlaceDirection } from './places'
import { objectFromWordsPrompt, objectMasterPrompt, objectTurnaroundPrompt, objectViewPrompt } from './things'

export { isDrawnStyle, QUALITY, sheetNegative } from './clauses'
export * from './film'
export { characterSheetPrompt, groupPrompt } from './people'
export { environmentMasterPrompt } from './places'
export { objectSheetPrompt } from './things'

/**
 * An empty `from` means that the view is drawn from words, or from pictures that the caller adds
 * by itself.
 */
interface ViewPrompt {
  prompt: string
  /** The views that it is drawn after, the most telling one first. */
  from: readonly PackView[]
}

export function packViewPrompt(
  entity: Entity,
  view: PackView,
  styleBible: StyleBible,
  { fromFace, fromWords }: { fromFace?: boolean; fromWords?: boolean } = {},
): ViewPrompt {
  switch (entity.kind) {
    case 'environment':
      // Each view of a place other than the master is a direction, which is what the cast relies
      // on.
      return view === 'master'
        ? { prompt: environmentMasterPrompt(entity, styleBible), from: [] }
        : { prompt: environmentDirectionPrompt(entity, view as PlaceDirection), from: ['master'] }
    case 'object':
      if (view === 'turnaround') return { prompt: objectTurnaroundPrompt(entity), from: [] }
      // `fromWords` cuts the tie to the turnaround, so the master can be drawn first and alone.
      if (view === 'master' && fromWords) return { prompt: objectFromWordsPrompt(entity), from: [] }
      if (view === 'master') return { prompt: objectMasterPrompt(entity), from: ['turnaround'] }
      // A view with a figure in the turnaround follows that figure first; a detail has none there
      // and follows the master alone.
      return {
        prompt: objectViewPrompt(entity, view),
        from: TURNAROUND_FIGURES[view] ? ['turnaround', 'master'] : ['master'],
      }
    case 'character': {
      // Comes before the views are told apart: a group gets the same prompt whichever view is
      // asked for.
      if (entity.heads)
        return {
          prompt: `${groupPrompt(entity, styleBible)}\nSTYLE: ${studioStyle(styleBible)}`,
          from: [],
        }
      if (view === 'master')
        return { prompt: characterMasterPrompt(entity, styleBible, { fromFace }), from: [] }
      if (view === 'turnaround') return { prompt: characterTurnaroundPrompt(entity), from: ['master'] }
      // Both pictures are used either way; only their order changes. With a matching figure the
      // turnaround tells most, otherwise the master does.
      const from: PackView[] = TURNAROUND_FIGURES[view] ? ['turnaround', 'master'] : ['master', 'turnaround']
      return { prompt: characterViewPrompt(entity, view), from }
    }
  }
}
