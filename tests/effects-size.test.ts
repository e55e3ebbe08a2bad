/*
 * Checks that effects which measure distances look the same in the preview and in the film, and
 * whether a photo has as many pixels as the frame or three times as many each way. Two photos with
 * the same content are made first. Each effect is then drawn with its sliders far from their
 * defaults, three times over, and the pictures are shrunk to one small size and compared by their
 * average difference.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { EFFECT_CATALOG, type EffectParameter } from '@/common/effects'
import type { EditorState, EffectInstance, MediaItem } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

const [WIDTH, HEIGHT] = [1920, 1080]
/** Each draws distances in its own way. */
const EFFECTS = [
  'blur',
  'pixelate',
  'edgeDetect',
  'minimax',
  'glow',
  'halftone',
  'motion-tile',
  'wave',
  'camera-lens-blur',
]
let app: RunningApp
let folder: string

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
  folder = join(app.projectsRoot, 'photos')
  mkdirSync(folder, { recursive: true })
  // The softening comes before the scaling, so the large photo has more pixels but no finer
  // detail. The height follows from the width: 1080 and 3240.
  const photo = `testsrc2=s=${WIDTH}x${HEIGHT},gblur=2,scale=`
  ffmpeg('-f', 'lavfi', '-i', `${photo}${WIDTH}:-1`, '-frames:v', '1', join(folder, '1.png'))
  ffmpeg('-f', 'lavfi', '-i', `${photo}${WIDTH * 3}:-1`, '-frames:v', '1', join(folder, '3.png'))
})
afterAll(() => app?.stop())

/**
 * Takes the end of a slider that is farther from its default: from 0 to 100 with a default of 20
 * that is 100, and in a tie the maximum. Other kinds of parameter keep their default.
 */
const strongest = (parameter: EffectParameter) => {
  if (parameter.type !== 'slider') return parameter.default
  const { default: value, min, max } = parameter
  return max - value >= value - min ? max : min
}

const timelineOf = (effectId: string, times: number): Partial<EditorState> => {
  const { parameters } = EFFECT_CATALOG.find(({ id }) => id === effectId)!
  const params = Object.fromEntries(parameters.map((parameter) => [parameter.name, strongest(parameter)]))
  const effect = { instanceId: effectId, effectId, name: effectId, enabled: true, params, keyframes: {} }
  const clip = { id: 'c', type: 'image' as const, mediaId: 'm', start: 0, duration: 2 }
  const path = join(folder, `${times}.png`)
  return {
    fps: 25,
    canvasWidth: WIDTH,
    canvasHeight: HEIGHT,
    tracks: [
      {
        id: 't',
        name: 'Main Track',
        type: 'video',
        clips: [{ ...clip, effectInstances: [effect as EffectInstance] }],
      },
    ],
    media: [{ id: 'm', name: 'm', type: 'image', path } as MediaItem],
  }
}

test.each(EFFECTS)(
  'a photo under %s: the film is the preview, however many pixels the photo has',
  async (id) => {
    // Preview and film of the small photo, then the film of the large one. The second picture is
    // the link: it differs from the first by the way of drawing, from the third by the photo.
    const states = [1, 1, 3].map((times) => timelineOf(id, times))
    const pictures = await app.page.evaluate(async (states) => {
      const pictures: number[][] = []
      for (const [i, state] of states.entries()) {
        preview.show(state, i > 0)
        preview.seek(0.8)
        await preview.api.settle()
        const context = new OffscreenCanvas(96, 54).getContext('2d')!
        context.imageSmoothingQuality = 'high'
        // Lays black underneath, so that places an effect has cleared are compared as black.
        context.fillRect(0, 0, 96, 54)
        context.drawImage(
          document.querySelector('canvas[data-frame-ready]') as HTMLCanvasElement,
          0,
          0,
          96,
          54,
        )
        pictures.push([...context.getImageData(0, 0, 96, 54).data])
      }
      return pictures
    }, states)
    const [shown, filmed, large] = pictures
    // The average distance between two pictures in codes from 0 to 255, alpha included.
    const unlike = (one: number[], other: number[]) =>
      one.reduce((sum, code, i) => sum + Math.abs(code - other[i]!), 0) / one.length
    // Below 3 codes counts as alike. Otherwise the number itself stays in the list, so that a
    // failure tells how far apart they were.
    expect(
      [unlike(shown!, filmed!), unlike(filmed!, large!)].map((steps) => (steps < 3 ? 'alike' : steps)),
    ).toEqual(['alike', 'alike'])
  },
)
