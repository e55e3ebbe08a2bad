/*
 * Finds the audio that a clip is to be spoken with. `voiceFor` passes on the whole recording when
 * one picture covers the line; otherwise it has the stretch cut out that `recordingSlice` computes
 * from the lengths of the pictures before. Null means that the clip is made without a voice.
 */
import { messageOf, thousandths } from '@/common/basics'
import type { PlannedShot } from '@/making/script'
import { loadReferenceImage } from '../manifest'
import type { LineAsset } from '../records'
import type { ClipWork } from './work'

/** Shorter pieces make no clip. */
const SHORTEST_SLICE_S = 0.5

/**
 * A length of 0 counts as not set, hence `||`.
 */
const secondsOf = ({ quantisedSeconds, requestedSeconds }: PlannedShot) =>
  quantisedSeconds || requestedSeconds

/** The stretch of a line that is heard over one of its pictures; null for a line with one picture, or too short. */
export function recordingSlice(
  shot: Pick<PlannedShot, 'id' | 'lineId'>,
  planned: readonly PlannedShot[],
  { durationS }: Pick<LineAsset, 'durationS'>,
): { sourceIn: number; duration: number } | null {
  // Pictures share a line in planned order, each taking its own length. With a line of 7 s and
  // pictures of 4 s and 5 s, the second starts at 4 and gets min(3, 5) = 3 s. If the line lasts
  // 4.3 s, only 0.3 s remain and the result is null.
  const pictures = planned.filter(({ lineId }) => lineId === shot.lineId)
  const at = pictures.findIndex(({ id }) => id === shot.id)
  if (pictures.length < 2 || at < 0 || !durationS) return null
  const before = pictures.slice(0, at).reduce((sum, one) => sum + secondsOf(one), 0)
  // Capped at the end of the recording, so that the remainder below can't become negative when
  // earlier pictures outlast the line.
  const sourceIn = thousandths(Math.min(before, durationS))
  const duration = thousandths(Math.min(durationS - sourceIn, secondsOf(pictures[at]!)))
  return duration >= SHORTEST_SLICE_S ? { sourceIn, duration } : null
}

/** The recording that a clip speaks with: a whole line, or a piece of it. */
export async function voiceFor(
  shot: PlannedShot,
  { deps: { sliceAudio, fs, tell }, ctl, engine, planned, warn }: ClipWork,
) {
  const { lineId } = shot
  const line = lineId ? ctl.state().assets.lines[lineId] : undefined
  if (!lineId || !line?.path || !engine.audioDriven || !shot.wantsDialogue) return null
  // A shot with `partOf` never counts as whole, even if it is the only one planned with this line.
  const isWhole = !shot.partOf && planned.filter((other) => other.lineId === lineId).length === 1
  let { path } = line
  if (!isWhole) {
    const slice = sliceAudio && recordingSlice(shot, planned, line)
    try {
      // Thrown to share the way out below with a failed cut; it also covers a missing
      // `sliceAudio`. Only a cut that was really attempted gets the extra message with its error.
      if (!slice) throw new Error('das Stück ist zu kurz')
      path = await sliceAudio(path, slice.sourceIn, slice.duration)
    } catch (error) {
      ctl.throwIfStopped()
      if (slice)
        tell({
          phase: 'warning',
          message: `Aufnahme für ${shot.id} konnte nicht geschnitten werden: ${messageOf(error)}`,
        })
      warn(
        shot.id,
        `Satz „${lineId}“ hat mehrere Bilder — ${engine.name} kann die Stimme nur in einem einzelnen Clip je Satz sprechen; dieser Clip wird ohne Lippenbewegung gezeichnet.`,
      )
      return null
    }
  }
  const file = await loadReferenceImage(fs, path)
  if (!file?.base64) return null
  return { audio: { audioBase64: file.base64, audioMimeType: file.mimeType }, lineId, isWhole }
}
export type ShotVoice = NonNullable<Awaited<ReturnType<typeof voiceFor>>>
