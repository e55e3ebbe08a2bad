import { desktop } from '@/host/bridge'
import type { NarrationOutcome } from '@/making/pro/assets/narration'
import { proRunExists } from '@/making/pro/gateway'
import { type ProCheckpoint, readCheckpoint, writeCheckpoint } from '../checkpoint'

/** A voice that stands in its project, with the run of the gateway that asked for it. */
export interface SpokenText extends Omit<NarrationOutcome, 'notes'> {
  requestId: string | null
}

/** Nothing is spoken twice, also when the run is killed before its film is planned. */
export const keepSpoken = (key: string | null, spoken: SpokenText) =>
  writeCheckpoint(key, { phase: 'spoken', spoken })

const isThere = async (path: string) =>
  (
    await desktop()
      .fs.exists(path)
      .catch(() => null)
  )?.exists === true

/** The film that goes with a voice, made anew from the voice where it has gone. */
async function blackFilm({ mp4File, wav }: SpokenText): Promise<SpokenText['mp4File'] | null> {
  if (await isThere(mp4File.path)) return mp4File
  const joined = await desktop().narration.join({
    lines: [{ id: 'all', path: wav.path, pauseAfterS: 0 }],
    leadInS: 0,
    mp4Name: mp4File.name,
  })
  if (!joined.ok || !joined.mp4Path) return null
  return { ...mp4File, path: joined.mp4Path, size: joined.mp4Bytes?.length ?? mp4File.size }
}

/** What an earlier run of the same request has spoken, while the gateway still knows what for. */
export async function spokenBefore(key: string | null): Promise<SpokenText | null> {
  const record: ProCheckpoint | null = await readCheckpoint(key)
  const spoken = record?.phase === 'spoken' ? record.spoken : null
  if (!spoken?.requestId || !(await isThere(spoken.wav.path))) return null
  if ((await proRunExists(spoken.requestId)) === false) return null
  const mp4File = await blackFilm(spoken).catch(() => null)
  return mp4File && { ...spoken, mp4File }
}
