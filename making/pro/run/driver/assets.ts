import { realMusicDeps } from '@/making/music'
import { graphicAssets, outsideAssets } from '@/making/pro/assets'
import { rankMusic } from '@/making/pro/gateway'
import type { PlanAssets } from '@/making/pro/plan'
import type { RunWork } from '../wave/work'

/** What finds, draws and plays what the plans of a run only name. */
export function runAssets({ chat: { signal }, runId, principles }: RunWork): PlanAssets {
  const outside = outsideAssets({ run: runId, principles, signal })
  return {
    ...outside,
    ...graphicAssets(outside),
    music: realMusicDeps({
      signal,
      rankMusic: (reference, candidates, options) => rankMusic(reference, candidates, { ...options, signal }),
    }),
  }
}
