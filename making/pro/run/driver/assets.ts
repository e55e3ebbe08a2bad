import { realMusicDeps } from '@/making/music'
import { rankMusic } from '@/making/pro/gateway'
import type { PlanAssets } from '@/making/pro/plan'
import type { RunWork } from '../wave'

/** What finds, draws and plays what the plans of a run only name. */
export const runAssets = ({ chat: { signal } }: RunWork): PlanAssets => ({
  music: realMusicDeps({
    signal,
    rankMusic: (reference, candidates, options) => rankMusic(reference, candidates, { ...options, signal }),
  }),
})
