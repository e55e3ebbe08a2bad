import type { QwenTransport } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { loadSeriesBible } from '@/making/script'
import type { AutoDeps } from '../deps'
import { loadManifests } from '../manifest'
import { addEpisode } from './series'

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
    // What it had found in the series is nowhere else on this computer.
    for (const pack of Object.values(film.references.packs))
      for (const sheet of Object.values(pack)) delete sheet.inherited
    const faults = await addEpisode(film, transport, { ...deps, tell() {} }, ctl)
    for (const message of faults) deps.tell({ phase: 'warning', message })
  }
}
