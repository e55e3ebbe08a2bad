import type { SpeedSettings } from '@/common/project'

interface SpeedFilters {
  videoFilters: string[]
  audioFilters: string[]
}

/** One filter takes factors from 0.5 to 2; others need several in a row. */
function buildAtempoChain(factor: number): string {
  const steps: string[] = []
  let rest = factor
  for (; rest > 2; rest /= 2) steps.push('atempo=2.0')
  for (; rest < 0.5; rest *= 2) steps.push('atempo=0.5')
  return [...steps, `atempo=${rest.toFixed(4)}`].join(',')
}

export function buildSpeedFilters(speed?: SpeedSettings | null): SpeedFilters {
  const { mode = 'standard', rate, curve, audio } = speed ?? {}
  let factor = rate || 1
  let keepsPitch = Boolean(audio?.keepPitch)
  if (mode !== 'standard') {
    // Changing speeds would need a render in pieces; their mean at least gives the clip its length.
    console.warn('[FFmpeg] Curve/effect speed modes require segment-based rendering')
    const points = curve?.points ?? []
    factor = points.reduce((sum, point) => sum + point.v, 0) / points.length || 1
    keepsPitch = true
  }
  if (factor === 1 || !(factor > 0)) return { videoFilters: [], audioFilters: [] }
  return {
    videoFilters: [`setpts=PTS/${factor.toFixed(4)}`],
    audioFilters: keepsPitch
      ? [buildAtempoChain(factor)]
      : // Without the first one, sound of another rate would get another length.
        ['aresample=48000', `asetrate=48000*${factor.toFixed(4)}`, 'aresample=48000'],
  }
}
