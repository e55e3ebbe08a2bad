/*
 * Fills the gaps in a film's analysis with words and turns the result into a story. Frames of
 * shots that have no caption go to a model one after another, and its answers come back as a map
 * from shot number to text. That map must be merged into the record before the story is read,
 * because the story is drawn from the record alone, together with an answer on whose mouth moves.
 * The map stays separate from the record, so a caller can keep it for a later run.
 */
import type { Vdm2Record } from '@/common/analysis'
import { isRecord, someOf } from '@/common/basics'
import { extractModelJson, unlessStopped } from '@/making/model'
import { type ReferenceStory, referenceStoryFromAnalysis, speakerFaceQuestions } from '@/making/script'
import { LocalVoiceClient } from '@/making/voices'
import type { Listening } from '../deps'
import { frameCutter } from './frames'
import type { AskAboutPictures } from './look'

/** Each one costs the larger model some ten seconds. */
const MOST_CAPTIONS = 16

const CAPTION = [
  'Picture 1 is a frame of a film. Say in one or two plain English sentences who is seen, what they do and where.',
  'Name each person by what can be seen of them, such as "a young woman wearing a red coat" or "an old man with a',
  'grey beard". Answer as strict JSON: {"caption": "<text>"}',
].join(' ')

/** Has a model say what the shots show, where the analysis has no words for it; nothing when it is silent. */
export async function captionsOf(
  { stages }: Vdm2Record,
  sourcePath: string,
  ask: AskAboutPictures,
  { signal, onEvent }: Listening,
): Promise<Record<string, string> | undefined> {
  // A shot without a time is left out too, since no frame can be cut for it.
  const bare = (stages?.scene?.per_shot ?? []).filter(
    ({ caption, time_s }) => !caption && time_s !== undefined,
  )
  const shots = someOf(bare, MOST_CAPTIONS)
  // An empty map means that nothing was left to ask, while undefined means that the model gave no
  // answer. The caller remembers the former and not the latter.
  if (shots.length === 0) return {}
  const { cut } = await frameCutter({ kind: 'video', sourcePath })
  const captions: Record<string, string> = {}
  for (const [index, { shot, time_s }] of shots.entries()) {
    signal.throwIfAborted()
    onEvent({
      stage: 'scene',
      summary: 'Die Einstellungen der Referenz werden angesehen',
      progress: index / shots.length,
    })
    const frame = await cut(time_s!)
    if (!frame.success) continue
    const answer = await ask({
      images: [frame.base64],
      question: CAPTION,
      deep: true,
      label: 'reference-shot',
    })
    // The next question would wait as long.
    if (!answer.ok) return undefined
    const told = extractModelJson(answer.answer)
    if (isRecord(told) && typeof told.caption === 'string') captions[String(shot)] = told.caption.trim()
  }
  return captions
}

/**
 * Returns a changed copy and leaves the given record as it is; with nothing to add, the very same
 * record comes back.
 */
export function withCaptions(record: Vdm2Record, captions: Readonly<Record<string, string>>): Vdm2Record {
  const { stages } = record
  if (!stages?.scene?.per_shot || Object.keys(captions).length === 0) return record
  // A caption of the analysis wins. An empty one counts as missing, just as in the choice of shots
  // to ask about.
  const per_shot = stages.scene.per_shot.map((entry) => ({
    ...entry,
    caption: entry.caption || captions[String(entry.shot)],
  }))
  return { ...record, stages: { ...stages, scene: { ...stages.scene, per_shot } } }
}

/** Whose mouth moves while somebody speaks; null where nobody can tell. */
async function speakingFaces(record: Vdm2Record, video: string, { onEvent }: Listening) {
  // The path is empty when the film has gone; then there is nothing to compare, and no progress is
  // reported.
  const asked = speakerFaceQuestions(record)
  if (!asked || !video) return null
  onEvent({ stage: 'mouths', summary: 'Wer spricht — die Münder der Vorlage werden verglichen' })
  const answer = await LocalVoiceClient.mouthActivity({ video, ...asked }).catch(unlessStopped(null))
  return isRecord(answer) && Array.isArray(answer.answers) ? answer : null
}

/** Who is in a film, what they say and what happens. */
export const storyOf = async (
  record: Vdm2Record,
  video: string,
  on: Listening,
): Promise<ReferenceStory | null> =>
  referenceStoryFromAnalysis(record, { mouth: await speakingFaces(record, video, on) })
