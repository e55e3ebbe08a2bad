import { useEffect, useState } from 'react'
import { EFFECT_CATALOG, type EffectDefinition, getEffectDefinition } from '@/common/effects'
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
import { type Drawn, examine, instanceOf, type Setting } from './examine'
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
const SETTINGS: Setting[] = ['default', 'strong']

/** As if the camera had panned until now. */
function earlierFrame(source: HTMLCanvasElement, framesAgo: number) {
  const { width, height } = source
  const picture = new OffscreenCanvas(width, height)
  const context = picture.getContext('2d')!
  context.drawImage(source, framesAgo * 12 - width, 0)
  context.drawImage(source, framesAgo * 12, 0)
  return readPixels(picture, width, height)
}

/** `dev.html?effects=blur,glow#effect-sheet` shows these only; a word with a star at its end, all that begin so. */
function wanted(): EffectDefinition[] {
  const asked = new URLSearchParams(location.search).get('effects')?.split(',')
  if (!asked) return [...EFFECT_CATALOG]
  const matches = (id: string) =>
    asked.some((word) => (word.endsWith('*') ? id.startsWith(word.slice(0, -1)) : id === word))
  return EFFECT_CATALOG.filter(({ id, category }) => matches(id) || asked.includes(`@${category}`))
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
    const instance = instanceOf(getEffectDefinition(id)!, 'default')
    return { ...instance, params: { ...instance.params, ...params }, ...changes }
  },
  strongEffect: (id: string) => instanceOf(getEffectDefinition(id)!, 'strong'),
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

interface Row {
  definition: EffectDefinition
  drawn: Drawn[]
}

/** Every effect over one picture, at its defaults and at a strong setting. */
export default function EffectSheet() {
  const [rows, setRows] = useState<Row[]>([])
  const [isDone, setDone] = useState(false)
  useEffect(() => {
    let isWanted = true
    const draw = async () => {
      const source = testPicture(960, 540)
      const frame: EffectFrame = { ...FRAME, earlierFrame: (framesAgo) => earlierFrame(source, framesAgo) }
      for (const definition of wanted()) {
        await new Promise((resolve) => setTimeout(resolve))
        if (!isWanted) return
        const drawn = SETTINGS.map((setting) => examine(source, instanceOf(definition, setting), frame))
        setRows((rows) => [...rows, { definition, drawn }])
      }
      setDone(true)
    }
    void draw()
    return () => {
      isWanted = false
    }
  }, [])
  return (
    <ul data-done={isDone} className="grid grid-cols-3 gap-3 bg-surface p-3 text-xs text-text">
      {rows.map(({ definition: { id, displayName }, drawn }) => (
        <li key={id}>
          {displayName} ({id}, {effectSide(id)})
          <div className="flex gap-1">
            {drawn.map(({ canvas, milliseconds, fault }, i) => (
              <figure
                key={i}
                className="w-1/2"
                data-effect={id}
                data-setting={SETTINGS[i]}
                data-fault={fault}
              >
                <div
                  className="bg-surface-3 [&>canvas]:w-full"
                  ref={(box) => {
                    box?.replaceChildren(canvas)
                  }}
                />
                <figcaption className={fault ? 'text-error' : 'text-muted'}>
                  {SETTINGS[i]}, {milliseconds.toFixed(0)} ms {fault}
                </figcaption>
              </figure>
            ))}
          </div>
        </li>
      ))}
    </ul>
  )
}
