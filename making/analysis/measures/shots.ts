/*
 * Joins what the stages say of each shot into one row, matched by shot number rather than by place
 * in the list, with null where a stage has no entry.
 */
import type { Vdm2Record } from '@/common/analysis'

export function shotRows({ stages }: Vdm2Record) {
  const { shots, flow, color, depth, action, quality, scene } = stages ?? {}
  const of = <Entry extends { shot?: number }>(list: readonly Entry[] | undefined, number: number) =>
    list?.find(({ shot }) => shot === number) ?? null
  return (shots?.shots ?? []).map((shot, place) => {
    // Without an index, shots are numbered from 1 by their place.
    const number = shot.index ?? place + 1
    return {
      number,
      shot,
      start: shot.start_s ?? 0,
      end: shot.end_s ?? 0,
      flow: of(flow?.per_shot, number),
      color: of(color?.per_shot, number),
      depth: of(depth?.per_shot, number),
      action: of(action?.per_shot, number),
      quality: of(quality?.per_shot, number),
      scene: of(scene?.per_shot, number),
    }
  })
}
