import type { RunTool } from '@/making/agent'
import { listSaved, SAVED_ITEM_KINDS, type SavedItem } from '../../saved'

const MOST = 30
const NOTHING_SAVED =
  'nothing is saved yet — tell the user to press "speichern" under an analysis or editing plan'
const NO_MATCH = 'nothing matched the query — these are all saved items'

function describeItem({ id, kind, name, files, source, createdAt }: SavedItem) {
  const videos = files.filter(({ role }) => role === 'video' || role === 'target_video')
  const hasEdited = files.some(({ role }) => role === 'edited_video')
  return {
    id,
    kind,
    name,
    videos: videos.map(({ fileName }) => fileName),
    ...(source.prompt && { prompt: source.prompt }),
    saved: createdAt.slice(0, 10),
    ...(kind === 'editing_plan' && { has_edited_video: hasEdited }),
  }
}

/** Lets the model find what the user means by "the analysis from before". */
export const listSavedTool = (list = listSaved): RunTool => ({
  name: 'list_saved_items',
  description: [
    'List what the user saved in the "Gespeichert" library: video analyses, editing plans and editing styles, each',
    'stored with its video. Call it before use_saved_items whenever the user refers to something saved, to find its',
    "id. The user's words are matched against name, video and prompt.",
  ].join(' '),
  input: {
    kind: {
      type: 'string',
      enum: [...SAVED_ITEM_KINDS],
      description: 'Only items of this kind. Omit for all.',
    },
    query: {
      type: 'string',
      description: 'Words to filter by (name, video file, prompt). Omit for all.',
    },
  },
  touchesLiveTimeline: false,
  changes: false,
  async run(_, { kind, query }) {
    const items = (await list()).map(describeItem)
    if (items.length === 0) return { items, note: NOTHING_SAVED }
    const words = `${query ?? ''}`.toLowerCase().match(/\S+/g) ?? ['']
    const found = items.filter(({ name, videos, prompt = '', ...item }) => {
      const text = [name, ...videos, prompt].join(' ').toLowerCase()
      return (!kind || item.kind === kind) && words.some((word) => text.includes(word))
    })
    const isMissed = found.length === 0
    return { items: (isMissed ? items : found).slice(0, MOST), ...(isMissed && { note: NO_MATCH }) }
  },
})
