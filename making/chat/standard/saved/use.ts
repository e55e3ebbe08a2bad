import { listIn, textIn } from '@/common/basics'
import { type RunTool, refuse } from '@/making/agent'
import type { ProAttachments } from '../../handoff'
import { chipsForItem, listSaved, type SavedItem, type SavedItemChip } from '../../saved'
import { type CutStart, startCut } from '../films/recut'

type Clip = ProAttachments['targets'][number]

const clipOf = ({ fileName, path, saved }: SavedItemChip): Clip => ({ fileName, sourcePath: path, saved })

interface Surroundings extends CutStart {
  /** What the chat itself works with. */
  ownTargets(): readonly Clip[]
  list?: typeof listSaved
}

/** The example that the model has named, by the parameter that fits its kind. */
function referenceIn(items: readonly SavedItem[], planId: string, analysisId: string): SavedItem {
  if (planId && analysisId) refuse('pass only one of reference_analysis_id and reference_plan_id')
  const id =
    planId ||
    analysisId ||
    refuse('pass reference_analysis_id or reference_plan_id (ids from list_saved_items)')
  const item =
    items.find((one) => one.id === id) ?? refuse(`no saved item with id ${id} — call list_saved_items`)
  const isPlan = item.kind === 'editing_plan'
  if (isPlan !== Boolean(planId))
    refuse(`${id} is a ${item.kind}, not ${planId ? 'an editing_plan' : 'an analysis'}`)
  return item
}

const gone = (id: string) => refuse(`${id} has no video stored with it any more`)

const analysedTargets = (items: readonly SavedItem[], ids: readonly string[]): Clip[] =>
  ids.map((id) => {
    const item = items.find((one) => one.id === id)
    if (!item || item.kind === 'editing_plan')
      return refuse(`no saved analysis with id ${id} — call list_saved_items`)
    const [chip] = chipsForItem(item)
    return chip?.path ? clipOf(chip) : gone(id)
  })

export const startFromSavedTool = ({ ownTargets, list = listSaved, ...start }: Surroundings): RunTool => ({
  name: 'use_saved_items',
  description: [
    'Start an edit in a NEW project (with its own chat) from SAVED items instead of analysing videos again.',
    'The reference is reference_analysis_id (a saved analysis or editing style) or reference_plan_id (a saved',
    'editing plan, whose style is reused). The targets are target_analysis_ids (saved analyses of the videos to',
    "edit), or target_from_chat true for the chat's own videos; with reference_plan_id and no targets the plan is",
    'applied again to its own videos. Ids come from list_saved_items, never invent them. Only after {ok:true} tell',
    'the user, in German, that the new project was created and the edit runs there.',
  ].join(' '),
  input: {
    prompt: {
      type: 'string',
      description: "What the edit should do, in the user's own words and language.",
    },
    reference_analysis_id: {
      type: 'string',
      description: 'Id of a saved analysis, or of a saved editing_style (no video), to use as the reference.',
    },
    reference_plan_id: {
      type: 'string',
      description: 'Id of a saved editing plan to use as the reference (its style).',
    },
    target_analysis_ids: {
      type: 'array',
      items: { type: 'string' },
      description: 'Ids of saved analyses of the videos to edit, in timeline order.',
    },
    target_from_chat: { type: 'boolean', description: 'Use the target video(s) this chat already has.' },
    name: { type: 'string', description: 'A short name for the new project, if the user gave one.' },
  },
  required: ['prompt'],
  touchesLiveTimeline: false,
  endsRequest: true,
  async run(_, input) {
    const items = await list()
    const item = referenceIn(items, textIn(input.reference_plan_id), textIn(input.reference_analysis_id))
    const isPlan = item.kind === 'editing_plan'
    const chips = chipsForItem(item)
    const example = chips.find(({ slot }) => slot === 'reference') ?? (isPlan ? undefined : chips[0])

    const ids = listIn(input.target_analysis_ids).map(textIn).filter(Boolean)
    const own = chips.filter(({ slot }) => isPlan && slot === 'target').map(clipOf)
    let targets = own
    if (ids.length > 0) targets = analysedTargets(items, ids)
    else if (input.target_from_chat === true) {
      targets = [...ownTargets()]
      if (targets.length === 0)
        refuse('this chat has no target video — ask the user which saved analysis or video to edit')
    }
    if (targets.length === 0) refuse('no target: pass target_analysis_ids or target_from_chat=true')
    // A plan that followed a style has no example, and needs none for its own videos.
    const reference = example ? clipOf(example) : targets === own ? own[0]! : gone(item.id)

    const what = isPlan ? `the style of the saved plan „${item.name}“` : `the saved analysis „${item.name}“`
    return {
      ...(await startCut(start, input, { reference, targets })),
      what:
        targets === own
          ? `the saved plan „${item.name}“ is applied again to its own videos`
          : `an edit runs with ${what} as the reference`,
    }
  },
})
