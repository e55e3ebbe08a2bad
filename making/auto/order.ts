import { videoTypeById } from '@/common/generation'
import type { EditorState } from '@/common/project'
import { getLanguage } from '@/common/speech'
import { wantsOtherVoice } from '@/common/voices'
import { type Reading, readMessage } from '@/making/chat/reading'
import { contentWords, pickSeriesForPrompt } from '@/making/script'
import { initKeyStatus } from '@/making/world/proxy'
import {
  type AutoBrief,
  DEFAULT_AUTO_BRIEF,
  normaliseAutoBrief,
  SHORTEST_FILM_S,
  storedAutoBrief,
} from './brief'
import { currentFolder, folderOfProject, inPlace } from './folder'
import { changeAutoBrief } from './held'
import { allSeries, hasSeries, OF_FOLDER } from './setup/series'
import { inShapeOf, settledShape } from './shape'

/** The order as the form has it; what was chosen there is from now on that of this request. */
export function takeOrder(request: string): AutoBrief {
  const order = storedAutoBrief()
  const { chosen } = order
  if (chosen && chosen.request === undefined) changeAutoBrief({ chosen: { ...chosen, request } })
  return inPlace(order, null, request)
}

/** The kind of film that a request names; a series tells a story, too. */
const kindIn = ({ want, kind }: Reading, { videoTypeId, projectFolder }: AutoBrief) => {
  if (want === 'series' || (want === 'episode' && !projectFolder)) return 'series'
  return kind === 'story' && videoTypeById(videoTypeId).dialogue ? null : kind
}

/** What a reading says of an order's fields. */
function saidIn(reading: Reading, brief: AutoBrief): Partial<AutoBrief> {
  const { seconds, format, language, subtitles, music } = reading
  const videoTypeId = kindIn(reading, brief)
  return {
    ...(seconds !== null && { targetSeconds: Math.max(Math.round(seconds), SHORTEST_FILM_S) }),
    ...(format && { ratioId: format }),
    ...(language && { language }),
    ...(subtitles !== null && { subtitles }),
    ...(videoTypeId && { videoTypeId }),
    ...(music !== null && { musicWord: music === 'any' ? undefined : music }),
  }
}

/** Who changes the order of an episode still wants that episode. */
function together(before: Reading | null | undefined, now: Reading): Reading {
  if (!before || now.want !== 'reorder') return now
  const said = Object.entries(now).filter(([, value]) => value !== null)
  return { ...before, ...Object.fromEntries(said), want: before.want }
}

/**
 * An order with what the language model has read in its request, if it answered. What was chosen in the form for this
 * very film stays, and so does the shape of clips that are there.
 */
export function orderRead(brief: AutoBrief, read: Reading | null, project?: EditorState): AutoBrief {
  const chosen = brief.chosen?.fields ?? []
  // Who has set another shape than the usual one wants that, also beside other clips.
  const settled = brief.ratioId === DEFAULT_AUTO_BRIEF.ratioId ? settledShape(project) : {}
  const said = Object.entries({ ...(read && saidIn(read, brief)), ...settled }).filter(
    ([field]) => !chosen.includes(field as keyof AutoBrief),
  )
  const order: AutoBrief = {
    ...brief,
    ...Object.fromEntries(said),
    // A new one is none of those that were chosen.
    ...(read?.want === 'series' && { seriesId: null }),
    reading: read && together(brief.reading, read),
    // Videos that come along leave it so.
    chosen: { fields: [...chosen, ...said.map(([field]) => field as keyof AutoBrief)] },
  }
  const isSpokenOtherwise = getLanguage(order.language) !== getLanguage(brief.language)
  return isSpokenOtherwise ? withOpenVoice(order) : order
}

const withOpenVoice = (order: AutoBrief): AutoBrief =>
  order.chosen?.fields.includes('voiceId') ? order : { ...order, voiceId: null, voiceProvider: null }

/** Where the series lies that a request goes on with, if that has a folder. */
async function folderOfSeries(request: string, language: string) {
  const series = pickSeriesForPrompt(request, await allSeries(), contentWords, language)
  const [, id] = series?.row.id.split(OF_FOLDER) ?? []
  const folder = id ? await currentFolder({ id, name: '', path: '', kind: 'series' }) : null
  return folder?.path ? folder : null
}

/** A folder has one series: its next episode goes there and is one of that, and a new series has no place there. */
async function inFolder(order: AutoBrief, request: string): Promise<AutoBrief> {
  const { projectFolder, reading, seriesId, language, videoTypeId, chosen } = order
  const wish = reading?.want
  if (wish !== 'series' && wish !== 'episode') return order
  if (!projectFolder && wish === 'episode' && !seriesId)
    return { ...order, projectFolder: await folderOfSeries(reading?.series ?? request, language) }
  if (!projectFolder || !(await hasSeries(projectFolder))) return order
  if (wish === 'series') return { ...order, projectFolder: null }
  const isOpen = videoTypeId === DEFAULT_AUTO_BRIEF.videoTypeId && !chosen?.fields.includes('videoTypeId')
  return isOpen ? { ...order, videoTypeId: 'series' } : order
}

/**
 * What a request orders: as the form had it when a message began to wait, else as it has it now. The engine of a
 * service counts only while that has a key. Without a `read`, the language model is asked here. A film in a project
 * belongs to the folder around that, if no other was chosen.
 */
export async function orderFor(
  request: string,
  order?: AutoBrief,
  project?: EditorState,
  read?: Reading | null,
  projectPath?: string | null,
): Promise<AutoBrief> {
  await initKeyStatus().catch((error) => console.warn('[autovideo] keys are not known:', error))
  const brief = normaliseAutoBrief(order ?? inShapeOf(project, takeOrder(request)))
  const isPlaced = brief.projectFolder || brief.chosen?.fields.includes('projectFolder')
  const projectFolder = await (isPlaced ? currentFolder(brief.projectFolder) : folderOfProject(projectPath))
  const reading = read === undefined ? await readOrder(request) : read
  const asked = await inFolder(orderRead({ ...brief, projectFolder }, reading, project), request)
  return wantsOtherVoice(request) ? withOpenVoice(asked) : asked
}

/** What the language model finds in an order. */
export async function readOrder(
  request: string,
  how?: Parameters<typeof readMessage>[2],
): Promise<Reading | null> {
  if (!request.trim()) return null
  const series = (await allSeries()).flatMap(({ title }) => title ?? [])
  return readMessage(request, { place: 'empty', series }, how)
}

/** The order of a film that has begun, while the model was still loading or gave no answer. */
export async function readLate(order: AutoBrief, how: Parameters<typeof readMessage>[2]): Promise<AutoBrief> {
  const read = order.reading ? null : await readOrder(order.prompt, how)
  return read ? inFolder(orderRead(order, read), order.prompt) : order
}
