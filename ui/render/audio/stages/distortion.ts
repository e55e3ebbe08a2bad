import { buildSaturationChain, isSaturationActive, saturationCompensationGain } from '../saturation'
import type { AudioStage } from '../types'

export const distortion: AudioStage = {
  isActive: isSaturationActive,
  build(tail, params, keep) {
    const nodes: AudioNode[] = []
    // Where the clip's sound could be read it was measured.
    const makeup =
      typeof params.makeup === 'number' ? params.makeup : saturationCompensationGain(null, 0, 0, params)
    const end = buildSaturationChain(tail.context, tail, params, makeup, nodes)
    for (const node of nodes) keep(node)
    return end
  },
  memory: () => 0.01,
  // Its filters for four times as many samples.
  late: () => 192,
}
