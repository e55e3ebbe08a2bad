import { messageOf } from '@/common/basics'
import type { VoiceCast } from '@/common/voices'
import { seriesFilePath } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { Packs } from './details'

interface Kept {
  packs: Packs
  voices: VoiceCast
}

/** Copies sheets and voice samples beside the series: the project that they were made in may be moved or deleted. */
export async function keepBeside(
  seriesId: string,
  { packs, voices }: Kept,
  { fs, libraryPath }: Pick<AutoDeps, 'fs' | 'libraryPath'>,
): Promise<Kept> {
  if (!fs || !libraryPath) return { packs, voices }
  const folder = seriesFilePath(libraryPath, seriesId).replace(/\.json$/, '')
  async function copied(path: string, name: string): Promise<string> {
    const data = path.startsWith(`${folder}/`) ? null : await fs!.readFile(path)
    if (!data) return path
    const copy = `${folder}/${name.replace(/[^\w-]+/g, '_')}${/\.\w+$/.exec(path)?.[0] ?? ''}`
    await fs!.writeFile(copy, data)
    return copy
  }
  const kept: Kept = { packs: {}, voices: { ...voices } }
  try {
    await fs.mkdir(folder)
    for (const [id, pack] of Object.entries(packs))
      for (const [view, sheet] of Object.entries(pack)) {
        const path = sheet.path && (await copied(sheet.path, `${id}__${view}`))
        kept.packs[id] = { ...kept.packs[id], [view]: { ...sheet, path } }
      }
    for (const [id, voice] of Object.entries(voices))
      if (voice.refAudio)
        kept.voices[id] = { ...voice, refAudio: await copied(voice.refAudio, `${id}__voice`) }
    return kept
  } catch (error) {
    console.warn('[autovideo] what a series goes on from stays in its project:', messageOf(error))
    return { packs, voices }
  }
}
