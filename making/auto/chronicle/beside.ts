/*
 * Gives a series its own copies of the sheets and voice samples that a film made, and answers the
 * packs and voices with their new paths. Views that were themselves found in the folder or the
 * series are dropped first, on every way out. If copying is impossible or fails, the paths into
 * the project are answered instead.
 */
import { messageOf } from '@/common/basics'
import type { VoiceCast } from '@/common/voices'
import { seriesFilePath } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'

interface Kept {
  packs: AutoVideoManifest['references']['packs']
  voices: VoiceCast
}

/** Later films find these where this one has found them. */
const FOUND = new Set(['folder', 'series'])

/** Copies new sheets and voice samples beside the series, since the project that they were made in may go. */
export async function keepBeside(
  seriesId: string,
  { references, runId }: Pick<AutoVideoManifest, 'references' | 'runId'>,
  voices: VoiceCast,
  { fs, libraryPath }: Pick<AutoDeps, 'fs' | 'libraryPath'>,
): Promise<Kept> {
  const packs: Kept['packs'] = {}
  for (const [id, pack] of Object.entries(references.packs)) {
    // A sheet without inherited was made by this film and stays. A pack may end up empty.
    const own = Object.entries(pack).filter(([, { inherited = '' }]) => !FOUND.has(inherited))
    packs[id] = Object.fromEntries(own)
  }
  if (!fs || !libraryPath) return { packs, voices }
  const folder = seriesFilePath(libraryPath, seriesId).replace(/\.json$/, '')
  async function copied(path: string, name: string): Promise<string> {
    // A file already in the series folder, or one that gives no data, keeps its path.
    const data = path.startsWith(`${folder}/`) ? null : await fs!.readFile(path)
    if (!data) return path
    // For "anna__master", run "run00002" and a .png source, the name is
    // "anna__master-run00002.png"; other characters become "_".
    const copy = `${folder}/${`${name}-${runId.slice(-8)}`.replace(/[^\w-]+/g, '_')}${/\.\w+$/.exec(path)?.[0] ?? ''}`
    await fs!.writeFile(copy, data)
    return copy
  }
  // Starts with all voices, so those without a sample are kept too.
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
    // One failed copy gives up all new paths, so the answer never mixes the two places.
    return { packs, voices }
  }
}
