import { stat } from 'node:fs/promises'
import type { Probed } from '../footage/probed'
import { runFfprobe } from './programs'

const KEPT_ANSWERS = 500
const answers = new Map<string, Probed>()

/**
 * Container and streams as FFprobe names them. Fails with its message. Starting the program takes longer than its
 * answer, so a file that hasn't changed is asked once, however many want to know.
 */
export async function probe(path: string): Promise<Probed> {
  const found = await stat(path).catch(() => null)
  const key = found && [path, found.ino, found.size, found.mtimeMs].join(':')
  const known = key && answers.get(key)
  if (known) return known
  const args = ['-show_format', '-show_streams', '-i', path]
  const answer = await runFfprobe<Probed>(args, { timeoutMs: 60_000 })
  if (key) answers.set(key, answer)
  if (answers.size > KEPT_ANSWERS) answers.delete(answers.keys().next().value!)
  return answer
}
