import { mayFail, recordIn } from '@/common/basics'
import { desktop } from '@/host/bridge'
import type { ReferenceItem } from '@/making/script'
import type { Look } from './look'

/** What was found out about a reference beside its analysis; it holds for the same film wherever it lies. */
export interface Remembered {
  look?: Look
  /** What the shots show, by their number. */
  captions?: Record<string, string>
  items?: ReferenceItem[]
}

const folderOf = async () => `${await desktop().system.getPath('userData')}/reference-analysis-cache`

/** A saved analysis may come from anywhere: what it calls its digest must not lead to another file. */
const isDigest = (text: unknown): text is string => typeof text === 'string' && /^[\da-f]{64}$/i.test(text)

export async function recall(digest: string | undefined): Promise<Remembered> {
  if (!isDigest(digest)) return {}
  try {
    const answer = await desktop().fs.readFile(`${await folderOf()}/${digest}.json`)
    const found: unknown = answer.success && JSON.parse(new TextDecoder().decode(answer.data))
    return recordIn(found)
  } catch {
    return {}
  }
}

/** Adds to what is known; without it the next run only asks again. */
export async function remember(digest: string | undefined, known: Remembered): Promise<void> {
  if (!isDigest(digest)) return
  await mayFail('[autovideo] the look of the reference is not remembered:', async () => {
    const { fs } = desktop()
    const folder = await folderOf()
    await fs.mkdir(folder, { recursive: true })
    await fs.writeFile(`${folder}/${digest}.json`, JSON.stringify({ ...(await recall(digest)), ...known }))
  })
}

export async function digestOfPicture(path: string): Promise<string | undefined> {
  const answer = await desktop().fs.readFile(path)
  if (!answer.success) return undefined
  const digest = await crypto.subtle.digest('SHA-256', new Uint8Array(answer.data))
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
}
