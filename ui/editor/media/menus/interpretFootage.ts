import { createWishes } from '@/common/async'
import { actionWith } from '@/common/editing'
import { filePathOf, readingPath, withSlashes } from '@/common/media'
import type { MediaInterpretation, MediaItem } from '@/common/project'
import { exactFrameRate } from '@/common/time'
import { currentProject } from '@/making/world/projects'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { copyEnding, type Editor, playOtherFile, writeCopy } from './otherFile'
import { reversedAnew } from './reversedAnew'

/** What the file says of itself, in the words of an interpretation. */
export const ownInterpretation = ({ traits }: MediaItem) => ({
  alphaMode: 'straight',
  fieldOrder: traits?.fields ?? 'progressive',
})

/** How a medium is read, with all that an interpretation leaves to the file. */
const wholeReading = (item: MediaItem, how: MediaInterpretation | undefined, ownRate: number) => ({
  ...ownInterpretation(item),
  inputColorSpace: '',
  ...how,
  conformFrameRate: exactFrameRate(how?.conformFrameRate || ownRate),
})

type Reading = ReturnType<typeof wholeReading>

const isSame = (one: Reading, other: Reading) =>
  (Object.keys(one) as (keyof Reading)[]).every((name) => one[name] === other[name])

/** What was wished last of each medium: a copy may be long in the making. */
const wish = createWishes()

/** Stores how a medium is meant, and lets a copy that is written so take its place everywhere. */
export const interpretFootage = (editor: Editor, item: MediaItem, interpretation: MediaInterpretation) =>
  whileAtWork(currentProject.get()?.path, () => interpret(editor, item, interpretation))

async function interpret(editor: Editor, item: MediaItem, interpretation: MediaInterpretation) {
  const mediaId = item.id
  const isWished = wish(mediaId)
  const source = filePathOf(item.interpretedFrom || item.path || item.url)
  const change = (updates: Partial<MediaItem>) =>
    editor.dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId, updates } })
  const api = globalThis.desktopApi
  const project = currentProject.get()
  if (!api || !project) return change({ interpretation })
  if (!source.startsWith(`${withSlashes(project.path)}/`))
    return void globalToast.warning(
      item.isGrowing
        ? `„${item.name}“ wird noch aufgenommen. Danach lässt es sich neu interpretieren.`
        : `„${item.name}“ liegt nicht im Projekt. Hole es mit „Zusammenführen“ im Projekt-Manager hinein, dann lässt es sich neu interpretieren.`,
    )
  const fail = (error: string) =>
    globalToast.error(`${item.name} konnte nicht neu interpretiert werden: ${error}`)
  const own = await api.ffmpeg.getMetadata(source)
  if (!own.success) return fail(own.error)
  const readingOf = (how?: MediaInterpretation) => wholeReading(item, how, own.fps || item.fps || 30)
  // Whoever was interrupted before its copy was there still plays its own file.
  const playedNow = (medium: MediaItem) =>
    readingOf(medium.interpretedFrom ? medium.interpretation : undefined)
  const wanted = readingOf(interpretation)
  if (isSame(playedNow(item), wanted)) return change({ interpretation })

  const before = editor.getState()
  const stateNow = () => (project.signal.aborted ? before : editor.getState())
  // It may have been read in yet another way meanwhile.
  const paceNow = () => {
    const medium = stateNow().media.find(({ id }) => id === mediaId) ?? item
    return wanted.conformFrameRate / playedNow(medium).conformFrameRate
  }
  /** Those of the file that plays, with what only the closer look of its import has told of its own one. */
  const traitsOf = (played: MediaItem['traits']) => {
    const { fields, lightLevels } = item.traits ?? {}
    return played && item.traits ? { ...item.traits, ...played, fields: fields ?? null, lightLevels } : played
  }
  const use = async (
    path: string,
    interpretedFrom: string | null,
    facts: Parameters<typeof playOtherFile>[3]['facts'],
  ): Promise<unknown> => {
    const pace = paceNow()
    const copies = await reversedAnew(stateNow(), item, { path, pace }, project.path)
    if (!isWished()) return change({ vfrConformStatus: null })
    if (paceNow() !== pace) return use(path, interpretedFrom, facts)
    const all = { ...facts, interpretedFrom, vfrConformStatus: null, interpretation }
    const action = actionWith('REPLACE_MEDIA_FILE', { mediaId, path, pace, copies, updates: all })
    return playOtherFile(editor, project, item, { path, facts, action })
  }
  if (isSame(readingOf(), wanted)) {
    const { duration, fps, codec, pixelFormat, traits } = own
    return use(source, null, { duration, fps, codec, pixelFormat, traits: traitsOf(traits) })
  }
  const hasAlpha = own.traits?.hasAlpha && interpretation.alphaMode !== 'ignore'
  const output = readingPath(source, copyEnding(hasAlpha))
  const answer = await writeCopy(editor, project, item, [source, output], (...files) =>
    api.ffmpegEncodeAPI.interpretFootage(...files, interpretation),
  )
  if (!answer || !isWished()) return change({ vfrConformStatus: null })
  if (!answer.success) return fail(answer.error)
  const { duration, fps, facts } = answer
  await use(output, source, { ...facts, duration, fps, traits: traitsOf(facts.traits) })
}
