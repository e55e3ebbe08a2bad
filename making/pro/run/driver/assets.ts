import { realMusicDeps } from '@/making/music'
import { outsideAssets } from '@/making/pro/assets'
import { rankMusic } from '@/making/pro/gateway'
import type { PlanAssets } from '@/making/pro/plan'
import type { RunWork } from '../wave'

/** What finds, draws and plays what the plans of a run only name. */
export const runAssets = ({ chat: { signal }, runId, principles }: RunWork): PlanAssets => ({
  ...outsideAssets({ run: runId, principles, signal }),
  music: realMusicDeps({
    signal,
    rankMusic: (reference, candidates, options) => rankMusic(reference, candidates, { ...options, signal }),
  }),
})
