import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { loadSeriesBible } from '@/making/script'
import type { AutoDeps } from '../deps'
import { loadManifests } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { addEpisode } from './series'

/** Nobody else on this computer has the pictures that the film had found in its series. */
const withOwnPictures = ({ references, ...film }: AutoVideoManifest): AutoVideoManifest => ({
  ...film,
  references: {
    ...references,
    packs: Object.fromEntries(
      Object.entries(references.packs).map(([id, pack]) => [
        id,
        Object.fromEntries(
          Object.entries(pack).map(([view, sheet]) => [view, { ...sheet, inherited: undefined }]),
        ),
      ]),
    ),
  },
})

/** A series whose film came to this computer with its project goes on from that film, which knows all before it. */
export async function takeInSeries(
  transport: QwenTransport | null,
  deps: AutoDeps,
  ctl: StepControl,
): Promise<void> {
  const { fs, libraryPath, projectPath } = deps
  const seen = new Set<string>()
  for (const film of await loadManifests(fs, projectPath)) {
    const { series, summary } = film
    if (!libraryPath || !series || !summary || seen.has(series.id)) continue
    seen.add(series.id)
    if (await loadSeriesBible(fs, libraryPath, series.id)) continue
    await addEpisode(withOwnPictures(film), transport, { ...deps, tell() {} }, ctl)
  }
}
