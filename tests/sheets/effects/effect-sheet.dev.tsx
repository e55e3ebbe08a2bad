import { EFFECT_CATALOG, getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { renderClipEffects } from '@/ui/render/effects/clipEffects'
import { type ClipPicture, readPixels } from '@/ui/render/effects/picture'
import { effectSide } from '@/ui/render/effects/registry'
import { applyEffectStack } from '@/ui/render/effects/stack'
import type { EffectFrame } from '@/ui/render/effects/types'
import {
  applyColorSpaceConversion,
  applyGradingPipeline,
  GLRenderer,
  glEffectDefinitions,
  uploadLUT,
} from '@/ui/render/gpu'
import { instanceOf, strongInstanceOf } from './instances'
import { testPicture } from './testPicture'

const FRAME: EffectFrame = {
  time: 1.4,
  currentTime: 5.5,
  clipSourceTime: 1.4,
  clipDuration: 4,
  fps: 25,
  scale: 1,
  bezierMasks: [
    {
      id: 'person',
      name: 'Person',
      closed: true,
      vertices: [
        { x: 54, y: 14, inX: -12, outX: 12 },
        { x: 69, y: 98 },
        { x: 39, y: 98 },
      ],
    },
  ],
  frequencyData: Uint8Array.from({ length: 256 }, (_, k) => 230 * Math.exp(-k / 90) * Math.cos(k * 0.7) ** 2),
}

/** What tests and people at the console draw with. */
const control = {
  renderClipEffects,
  applyEffectStack,
  GLRenderer,
  applyColorSpaceConversion,
  applyGradingPipeline,
  uploadLUT,
  testPicture,
  readPixels,
  frame: FRAME,
  allEffects: EFFECT_CATALOG.map(({ id }) => id),
  gpuEffects: glEffectDefinitions.map(({ id }) => id),
  /** Those that something else draws where there is no graphics card. */
  slowEffects: glEffectDefinitions.flatMap(({ id }) => (effectSide(id, () => true) === 'gpu' ? [] : id)),
  /** An effect as it is put on a clip. */
  effect(id: string, params: Record<string, unknown> = {}, changes: Partial<EffectInstance> = {}) {
    return { ...instanceOf(getEffectDefinition(id)!, params), ...changes }
  },
  strongEffect: (id: string) => strongInstanceOf(getEffectDefinition(id)!),
  /** A picture of a few colours, row by row. */
  picture(rows: string[][]) {
    const canvas = new OffscreenCanvas(rows[0]!.length, rows.length)
    const context = canvas.getContext('2d')!
    for (const [y, row] of rows.entries())
      for (const [x, colour] of row.entries()) {
        context.fillStyle = colour
        context.fillRect(x, y, 1, 1)
      }
    return canvas
  },
  /** The pixels of whatever can be drawn, as lists of [r, g, b, a]. */
  pixels(picture: ClipPicture, width: number, height: number) {
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    const { data } = context.getImageData(0, 0, width, height)
    return Array.from({ length: width * height }, (_, i) => [...data.subarray(i * 4, i * 4 + 4)])
  },
}
export type EffectControl = typeof control
Object.assign(globalThis, { effects: control })

/** Nothing to see: tests and `bench/effects.mjs` draw with what it offers. */
export default function EffectSheet() {
  return null
}
