import { rm } from 'node:fs/promises'
import { soundsToChoose } from '../footage/probed'
import { runJob } from '../run/job'
import { probe } from '../run/probe'
import { listenTo, soundInTime, streamsOf } from '../sound/channels'

/** What players leave out of a file, in step with its pictures: one reading of it makes all. */
export async function otherSounds(
  path: string,
  outputs: readonly string[],
  { progress, signal }: { progress(percent: number): void; signal: AbortSignal },
): Promise<undefined> {
  const { pictureDelay, duration } = await streamsOf(path)
  const [, ...others] = soundsToChoose(await probe(path))
  if (others.length !== outputs.length) throw new Error('Die Datei hat jetzt andere Tonspuren.')
  const how = ['-af', soundInTime(pictureDelay), '-c:a', 'aac', '-b:a', '256k']
  const written = others.flatMap(({ index }, i) => ['-map', `0:${index}`, ...how, outputs[i]!])
  try {
    await runJob([...listenTo(path), ...written], {
      signal,
      durationS: duration,
      onProgress: ({ percent = 0 }) => progress(percent),
    })
  } catch (error) {
    await Promise.all(outputs.map((output) => rm(output, { force: true })))
    throw error
  }
}
