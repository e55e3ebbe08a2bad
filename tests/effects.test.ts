/*
 * Draws effects on tiny pictures inside a page and compares the pixels with numbers, with each
 * other, or between the graphics card and the processor. Most tests go through draw, which carries
 * rows of colours and a stack of effects into the page and brings back pixels with the effects
 * nobody drew. Others work with the renderer directly, where its own canvas, its reading back or a
 * lost context matters. All share one page and one list of console messages, which the test that
 * reads it has to empty first.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type RunningApp, startApp } from './app'
import { OF_A_ROW, OF_ONE_COLOUR } from './fixtures/effectColours'
import type { EffectControl } from './sheets/effects/effect-sheet.dev'

/**
 * Lives in the page, not here: it can be used just inside functions that are evaluated there.
 */
declare const effects: EffectControl

let app: RunningApp
const messages: string[] = []

beforeAll(async () => {
  app = await startApp({ env: { ZRQ_START_PAGE: '/dev.html?effects=none#effect-sheet' } })
  app.page.on('console', (message) => void messages.push(message.text()))
  await app.page.waitForFunction('globalThis.effects')
})
afterAll(() => app?.stop())

/**
 * Draws a stack over rows of CSS colours and gives the pixels row by row as red, green, blue and
 * alpha. The place in the stack becomes the order; the third entry of an effect overrides fields
 * of its instance, such as its masks, and frame overrides parts of the page's default frame.
 * Arguments travel into the page as plain data, so functions can't be passed.
 */
const draw = (
  rows: string[][],
  stack: [id: string, params?: object, changes?: object][],
  frame: object = {},
) =>
  app.page.evaluate(
    (rows, stack, frame) => {
      const { renderClipEffects, effect, picture, pixels } = effects
      const instances = stack.map(([id, params, changes], order) =>
        effect(id, params as Record<string, unknown>, { order, ...changes }),
      )
      const drawn = renderClipEffects(picture(rows), instances, { ...effects.frame, ...frame })
      return { pixels: pixels(drawn.picture, rows[0]!.length, rows.length), undrawn: drawn.undrawn }
    },
    rows,
    stack,
    frame,
  )

/** A mask over the left half. */
const LEFT_HALF = [
  [0, 0],
  [50, 0],
  [50, 100],
  [0, 100],
].map(([x, y]) => ({ x, y }))
/**
 * The corners are given in percent of the picture: 50 ends after the first of two pixels, or after
 * column 54 of 110.
 */
const bezierMasks = [{ id: 'left', name: 'Links', vertices: LEFT_HALF, closed: true }]

/**
 * A single white corner tells every flip: upside down it would be pixel 3 of the list, mirrored
 * pixel 2.
 */
const CORNER = [
  ['#ffffff', '#000000', '#000000'],
  ['#000000', '#000000', '#000000'],
]

/** Where there is no graphics context at all, these look another way. */
const DRAWN_IN_TWO_WAYS = new Set([
  ...['blur', 'gaussianBlur', 'directional-blur', 'radial-blur', 'zoom-blur', 'bokeh', 'sharpen'],
  ...['leaveColor', 'vignette'],
  ...['bulge', 'ccSphere', 'optics-compensation', 'ripple', 'spherize', 'turbulentDisplace'],
  ...['twist', 'wave', 'pixelate', 'halftone', 'edgeDetect', 'grain', 'vhs', 'glitchScanlines', 'rgbSplit'],
  ...['chromaticAberration', 'keylight', 'lumaKey', 'matteChoker', 'refineEdge', 'dropShadow'],
  ...['blockDissolve', 'venetianBlinds', 'radialWipe'],
])

describe('effects of a clip', () => {
  // Each pass may turn the picture over, so one, two and three are tried: a flip that cancels
  // itself out after two would show after one.
  it.each([
    ['one effect', ['exposure']],
    ['two', ['exposure', 'saturation']],
    ['three', ['exposure', 'saturation', 'levels']],
    ['both sides in turn', ['exposure', 'setChannels', 'levels', 'setChannels']],
  ])('keep the picture upright after %s', async (_, ids) => {
    const { pixels } = await draw(
      CORNER,
      ids.map((id) => [id]),
    )
    expect(pixels.map(([red]) => red)).toEqual([255, 0, 0, 0, 0, 0])
  })

  it.each([1, 2, 3])(
    'stand upright on the renderer’s own canvas and read back, after %i passes',
    async (count) => {
      // Reads the same picture in two ways, from the renderer's canvas and through
      // renderToImageData, as each could be upside down by itself.
      const corners = await app.page.evaluate(
        (rows, count) => {
          const renderer = new effects.GLRenderer(document.createElement('canvas'))
          renderer.uploadFromCanvas(effects.picture(rows))
          const stack = Array.from({ length: count }, () => effects.effect('exposure'))
          renderer.renderEffectStack(stack)
          const shown = effects.pixels(renderer.canvas, 3, 2)[0]
          // Eight codes are the first two pixels, white and then black, which also tells left from
          // right.
          const read = renderer.renderToImageData()!.data.slice(0, 8)
          renderer.dispose()
          return [shown, [...read]]
        },
        CORNER,
        count,
      )
      expect(corners).toEqual([
        [255, 255, 255, 255],
        [255, 255, 255, 255, 0, 0, 0, 255],
      ])
    },
  )

  it.each(OF_ONE_COLOUR)('%s %o turns %s into %o', async (id, params, colour, expected) => {
    const { pixels } = await draw([[colour]], [[id, params]])
    // Compares the channels that the row names, and lets each be off by one for rounding.
    for (const [c, code] of expected.entries()) expect(Math.abs(pixels[0]![c]! - code)).toBeLessThan(2)
  })

  it.each(OF_A_ROW)('%s %o turns %o into %o', async (id, params, colours, expected) => {
    const { pixels } = await draw([colours], [[id, params]])
    for (const [i, codes] of expected.entries())
      for (const [c, code] of codes.entries()) expect(Math.abs(pixels[i]![c]! - code)).toBeLessThan(2)
  })

  it.each<[string, object]>([
    ['tritone', {}],
    ['importedLut', { table: 'black', intensity: 1 }],
  ])('a key finds its colour in linear light before a picture gets those of %s', async (id, params) => {
    // The key stands first. Were the colours replaced before it, there would be no green left to
    // find.
    const chain: [string, object][] = [
      ['colorKey', {}],
      [id, params],
    ]
    const lutTables = { black: { size: 2, is1D: false, codes: 'A'.repeat(32) } }
    const { pixels } = await draw([['#14b33c'], ['#ffffff']], chain, { linearLight: true, lutTables })
    // The green pixel must be gone and the white one whole.
    expect(pixels.map(([, , , alpha]) => alpha)).toEqual([0, 255])
  })

  it.each<[string, object, string, number[]]>([
    ['gradientRamp', { startColor: '#804020', endColor: '#804020' }, '#000000', [128, 64, 32]],
    ['tritone', { midtones: '#ff0000' }, '#808080', [255, 2, 2]],
    ['colorKey', {}, '#14b33c', [0, 0, 0, 0]],
    ['grayscale', {}, '#ff0606', [149, 149, 149]],
  ])('%s has its colours in linear light, too', async (id, params, colour, expected) => {
    // With linearLight set, the colours expected are still ordinary codes: a ramp from #804020 to
    // the same colour has to come out as 128, 64, 32.
    const { pixels } = await draw([[colour]], [[id, params]], { linearLight: true })
    for (const [c, code] of expected.entries()) expect(Math.abs(pixels[0]![c]! - code)).toBeLessThan(4)
  })

  it('all draw at their defaults on the graphics card', async () => {
    // Empties the list the listener writes to, so that warnings of earlier tests don't count here.
    messages.length = 0
    const undrawn = await app.page.evaluate(() => {
      const { renderClipEffects, effect, picture, gpuEffects, frame } = effects
      const source = picture([['#ff0000', '#00ff00']])
      // Each effect is drawn alone, so the list names just those that failed.
      return gpuEffects.flatMap((id) => renderClipEffects(source, [effect(id)], frame).undrawn)
    })
    expect(undrawn).toEqual([])
    expect(messages.filter((text) => /error|warning/i.test(text))).toEqual([])
  })

  it.each([
    ['linearWipe', { feather: 10 }],
    ['linearWipe', { angle: 180 }],
    ['linearWipe', { angle: 225, feather: 0 }],
    ['venetianBlinds', {}],
    ['blockDissolve', { blockWidth: 2, blockHeight: 2, feather: 5 }],
    ['radialWipe', { feather: 45 }],
  ])('%s %o goes all the way from one end to the other', async (id, params) => {
    const rows = Array.from({ length: 6 }, () => Array<string>(8).fill('#ffffff'))
    // Gives the different alphas of the whole picture. The progress is set under both names,
    // transition and completion, so one helper serves all the rows.
    const alphasAt = async (transition: number) => {
      const { pixels } = await draw(rows, [[id, { ...params, transition, completion: transition }]])
      return [...new Set(pixels.map(([, , , alpha]) => alpha))]
    }
    // A single value means that no pixel is an exception: whole at 0, gone at 100. A soft edge
    // that still reached into the picture would add values in between.
    expect(await alphasAt(0)).toEqual([255])
    expect(await alphasAt(100)).toEqual([0])
  })

  it('look alike with and without a graphics card', async () => {
    const likeness = await app.page.evaluate(() => {
      const {
        GLRenderer,
        renderClipEffects,
        testPicture,
        slowEffects,
        effect,
        strongEffect,
        frame,
        readPixels,
      } = effects
      const [width, height] = [480, 270]
      const source = testPicture(width, height)
      const renderer = new GLRenderer(document.createElement('canvas'))
      // Seen over grey, since clear pixels have no colour.
      const shown = (picture: Parameters<typeof readPixels>[0]) => {
        // Lays the picture over opaque grey and reads that, so two clear pixels compare as equal
        // whatever colour they carry.
        const canvas = new OffscreenCanvas(width, height)
        const context = canvas.getContext('2d')!
        context.fillStyle = '#808080'
        context.fillRect(0, 0, width, height)
        context.drawImage(picture, 0, 0)
        return readPixels(canvas, width, height).data
      }
      // Adds a red shadow moved to one side, so that its direction and colour are compared as
      // well.
      const moved = effect('dropShadow', { offsetX: 12, color: '#ff0000' })
      const likenesses = [moved, ...slowEffects.flatMap((id) => [effect(id), strongEffect(id)])].map(
        (instance) => {
          renderer.uploadFromCanvas(source)
          // The source goes along as the original, for effects that look back at the picture from
          // before the stack.
          renderer.renderEffectStack([instance], frame.time, { original: source })
          const expected = shown(renderer.canvas)
          const drawn = shown(renderClipEffects(source, [instance], frame).picture)
          const squares = expected.reduce((sum, code, i) => sum + (code - drawn[i]!) ** 2, 0)
          // The likeness in decibels: 255 squared over the mean squared difference. The lower
          // bound of 1 keeps equal pictures from dividing by zero.
          const decibels = 10 * Math.log10((255 ** 2 * expected.length) / Math.max(squares, 1))
          return { id: instance.effectId, params: instance.params, decibels }
        },
      )
      renderer.dispose()
      return likenesses
    })
    // Hard steps in strong noise may fall on the next pixel.
    const least = (id: string) => (id === 'fractalNoise' ? 34 : 38)
    // 38 decibels are a typical difference of about 3 codes, 34 of about 5. Whatever falls short
    // is listed with its parameters.
    expect(likeness.filter(({ id, decibels }) => decibels < least(id))).toEqual([])
  })

  it('let a soft shadow run out without stripes on the graphics card', async () => {
    const steps = await app.page.evaluate(() => {
      const { GLRenderer, effect, picture, pixels } = effects
      // White up to column 59, clear from 60 on, so behind the edge there is nothing but shadow.
      const row = Array.from({ length: 200 }, (_, x) => (x < 60 ? '#ffffff' : '#0000'))
      const renderer = new GLRenderer(document.createElement('canvas'))
      renderer.uploadFromCanvas(picture([row]))
      renderer.renderEffectStack([effect('dropShadow', { offsetX: 0, offsetY: 0, blur: 100, opacity: 100 })])
      const alphas = pixels(renderer.canvas, 200, 1).map((pixel) => pixel[3]!)
      renderer.dispose()
      // How much alpha falls from one pixel to the next, beginning with the step from column 61 to
      // 62.
      return alphas.slice(62).map((alpha, i) => alphas[i + 61]! - alpha)
    })
    // The shadow must already be falling close to the edge, or an empty picture would pass as free
    // of stripes.
    expect(Math.max(...steps.slice(0, 2))).toBeGreaterThan(0)
    // A stripe would show as a jump; no step may reach 8 codes.
    expect(Math.max(...steps)).toBeLessThan(8)
  })

  it('are drawn by the processor as by the graphics card', async () => {
    const likeness = await app.page.evaluate(() => {
      const {
        GLRenderer,
        applyEffectStack,
        testPicture,
        gpuEffects,
        effect,
        strongEffect,
        frame,
        readPixels,
      } = effects
      const [width, height] = [240, 136]
      const source = testPicture(width, height)
      const renderer = new GLRenderer(document.createElement('canvas'))
      const least: Record<string, number> = {}
      for (const instance of gpuEffects.flatMap((id) => [effect(id), strongEffect(id)])) {
        // Read anew for each effect, so nothing an effect may have written into the pixels reaches
        // the next one.
        const pixels = readPixels(source, width, height)
        const drawn = applyEffectStack(pixels, [instance], frame.time, frame)
        // Getting the very same object back means that the processor drew nothing, so there is
        // nothing to compare.
        if (drawn === pixels) continue
        renderer.uploadFromCanvas(source)
        renderer.renderEffectStack([instance], frame.time, { original: source })
        const expected = readPixels(renderer.canvas, width, height).data
        // What is clear has no colour.
        const shown = (data: Uint8ClampedArray, i: number) => (data[i]! * data[i | 3]!) / 255
        // Each code is weighted by the alpha of its own pixel, which i | 3 finds: for code 5 it is
        // code 7.
        const squares = expected.reduce(
          (sum, _, i) => sum + (shown(expected, i) - shown(drawn.data, i)) ** 2,
          0,
        )
        const decibels = 10 * Math.log10((255 ** 2 * expected.length) / Math.max(squares, 1))
        // Keeps the worse of the two drawings, at the defaults and at strong settings; 100 is just
        // the value to start from.
        least[instance.effectId] = Math.min(decibels, least[instance.effectId] ?? 100)
      }
      renderer.dispose()
      return least
    })
    // 40 decibels are a typical difference of about 2.5 codes. Effects in the set above may differ
    // more; any other one that does is named.
    const unlike = Object.keys(likeness).filter((id) => likeness[id]! < 40)
    expect(unlike.filter((id) => !DRAWN_IN_TWO_WAYS.has(id))).toEqual([])
  })

  it('writes the time of each frame into the picture', async () => {
    const rows = Array.from({ length: 40 }, () => Array<string>(120).fill('#000000'))
    const at = async (currentTime: number) =>
      (await draw(rows, [['timecode', { fontSize: 200 }]], { currentTime, fps: 25 })).pixels
    // At 25 frames a second 5.5 and 5.51 seconds both lie in frame 137, while 5.54 is in frame
    // 138.
    const first = await at(5.5)
    expect(await at(5.51)).toEqual(first)
    expect(await at(5.54)).not.toEqual(first)
  })

  it('writes it where a picture that is cut off by the frame is seen', async () => {
    const rows = Array.from({ length: 40 }, () => Array<string>(240).fill('#000000'))
    // The frame is given in shares of the picture: it shows the right half, from column 120 to
    // 239.
    const inFrame = { x: 0.5, y: 0, width: 0.5, height: 1 }
    const { pixels } = await draw(rows, [['timecode', { fontSize: 200 }]], { inFrame })
    // The picture was black, so bright pixels are writing; their columns say where it stands.
    const written = pixels.flatMap(([red], i) => (red! > 128 ? [i % 240] : []))
    expect(Math.min(...written)).toBeGreaterThanOrEqual(120)
    expect(Math.max(...written)).toBeLessThan(240)
  })

  it.each<[id: string, wide: number]>([
    ['vignette', 30],
    ['vignette', 600],
    ['lightLeak', 30],
    ['polarCoordinates', 30],
    ['ccSphere', 30],
    ['ccCylinder', 30],
    ['linearWipe', 30],
    ['optics-compensation', 30],
  ])('%s goes by the edges of the frame that cuts a picture off, %i wide', async (id, wide) => {
    // A grey that climbs from 40 towards 220, as two hex digits. Starting at 40 keeps it from
    // shrinking to a single digit.
    const code = (i: number) => Math.round(40 + (i * 180) / wide).toString(16)
    const grey = Array.from({ length: wide }, (_, i) => `#${code(i).repeat(3)}`)
    // The part beyond the frame repeats the first grey, so the picture goes on there without an
    // edge of its own.
    const beside = Array<string>(wide).fill(grey[0]!)
    const rows = (own: string[]) => Array.from({ length: 40 }, () => own)
    const inFrame = { x: 0.5, y: 0, width: 0.5, height: 1 }
    const clip = { id: 'scene', type: 'precomp', start: 0, duration: 1 } as const
    // Twice as wide, with just the right half in the frame; the effect has to place itself by that
    // half and not by the whole.
    const cut = await draw(rows([...beside, ...grey]), [[id]], { inFrame, clip })
    const alone = await draw(rows(grey), [[id]])
    // Drops the left half of each line, so the pixels left line up with those of the narrow
    // picture.
    const seen = cut.pixels.filter((_, i) => i % (2 * wide) >= wide)
    const apart = seen.flatMap((pixel, i) => pixel.map((code, c) => Math.abs(code - alone.pixels[i]![c]!)))
    expect(Math.max(...apart)).toBeLessThan(4)
  })

  it.each([4, 48])('%i bars of a spectrum rest at the edge in silence', async (bars) => {
    const rows = Array.from({ length: 27 }, () => Array<string>(48).fill('#000000'))
    // A new array holds zeros, and that is the silence.
    const frequencyData = new Uint8Array(256)
    const { pixels } = await draw(rows, [['audioSpectrum', { bars }]], { frequencyData })
    // Collects the lines in which something brighter than the black ground was drawn.
    const marked = [...rows.keys()].filter((y) =>
      pixels.slice(y * 48, (y + 1) * 48).some(([red]) => red! > 20),
    )
    expect(marked.length).toBeGreaterThan(0)
    expect(marked[0]).toBeGreaterThan(22)
  })

  it('flares alike in every frame', async () => {
    const rows = Array.from({ length: 27 }, () => Array<string>(48).fill('#203040'))
    const [first, second] = [
      await draw(rows, [['lensFlare']]),
      await draw(rows, [['lensFlare']], { time: 2 }),
    ]
    expect(second).toEqual(first)
    // A picture without any flare would be equal in both frames, too; more than twenty colours
    // show that one was drawn.
    expect(new Set(first.pixels.map(String)).size).toBeGreaterThan(20)
  })

  it('gives skin back its colours from before all effects', async () => {
    const { pixels } = await draw(
      [['#c08060', '#204060']],
      [['invert'], ['tint'], ['skinToneProtect', { protection: 1 }]],
    )
    // The skin tone comes back exactly as #c08060 was before the two effects, while the blue
    // beside it, #204060, must stay changed.
    expect(pixels[0]).toEqual([192, 128, 96, 255])
    expect(pixels[1]).not.toEqual([32, 64, 96, 255])
  })

  it('grades and converts colours in the renderer, upright', async () => {
    const corners = await app.page.evaluate((rows) => {
      const renderer = new effects.GLRenderer(document.createElement('canvas'))
      // Uploads the picture again for each grading, since the one before has changed what the
      // renderer holds. The empty stack runs first, so that draw finds a picture to work on. The
      // three codes are those of the white corner.
      const drawn = (draw: () => void) => {
        renderer.uploadFromCanvas(effects.picture(rows))
        renderer.renderEffectStack([])
        draw()
        return [...renderer.renderToImageData()!.data.slice(0, 3)]
      }
      // A table of 256 entries with four codes each, where i >> 2 is the entry: entry 10 holds 245
      // three times and 10 as its fourth code.
      const inverse = Uint8Array.from({ length: 1024 }, (_, i) => (i % 4 < 3 ? 255 - (i >> 2) : i >> 2))
      const { applyGradingPipeline, applyColorSpaceConversion, uploadLUT } = effects
      const results = [
        drawn(() => applyGradingPipeline(renderer, { adjust: { contrast: -50 } }, 0)),
        drawn(() =>
          applyGradingPipeline(renderer, { adjust: { contrast: -50, exposure: 0, blacks: 100 } }, 0),
        ),
        drawn(() => applyColorSpaceConversion(renderer, 'srgb', 'rec709', 'reinhard')),
        drawn(() => applyColorSpaceConversion(renderer, 'rec2020', 'srgb')),
        drawn(() => applyGradingPipeline(renderer, { curves: true }, 0)),
      ]
      // Comes after the fifth result on purpose: curves without a table leave white as it is, and
      // with this one the same call makes it black.
      uploadLUT(renderer, inverse)
      results.push(drawn(() => applyGradingPipeline(renderer, { curves: true }, 0)))
      renderer.dispose()
      return results
    }, CORNER)
    // Black in place of a result would mean that the picture lies upside down. The 188 comes from
    // the Reinhard curve x / (1 + x): white becomes half the light, which sRGB writes as 188.
    expect(corners).toEqual([
      [218, 218, 218],
      [230, 230, 230],
      [188, 188, 188],
      [255, 255, 255],
      [255, 255, 255],
      [0, 0, 0],
    ])
  })

  it.each(['invert', 'tint'])('%s stays inside its mask', async (id) => {
    const { pixels } = await draw([['#ff0000', '#ff0000']], [[id, {}, { maskIds: ['left'] }]], {
      bezierMasks,
    })
    expect(pixels[0]).not.toEqual([255, 0, 0, 255])
    // The pixel outside the mask has to be untouched to the last code, not just nearly.
    expect(pixels[1]).toEqual([255, 0, 0, 255])
  })

  it.each(['sharpen', 'glow'])(
    '%s within a mask leaves the rest as the effect before it made it',
    async (id) => {
      // As large as pictures are that the processor draws where there is no graphics card.
      const row = Array.from({ length: 110 }, (_, x) => (x < 55 ? '#404040' : '#c0c0c0'))
      const rows = Array.from({ length: 100 }, () => row)
      // What the first effect makes alone is the measure for everything outside the mask.
      const before = await draw(rows, [['brightness', { amount: 20 }]])
      const masked = [id, {}, { maskIds: ['left'] }] satisfies Parameters<typeof draw>[1][number]
      const { pixels } = await draw(rows, [['brightness', { amount: 20 }], masked], { bezierMasks })
      // The columns in which the masked effect changed anything.
      const changed = pixels.flatMap((pixel, at) =>
        String(pixel) === String(before.pixels[at]) ? [] : at % 110,
      )
      // The mask ends after column 54, right where the two greys meet. The effect must change that
      // last column, though its neighbours beyond are needed for it, and nothing further right.
      expect(Math.max(...changed)).toBe(54)
    },
  )

  /** The darkest of the pixels that are neither whole nor gone. */
  const darkestRim = (pixels: number[][]) => {
    // Pixels nearly clear are left out because their colour is rounded coarsely, nearly whole ones
    // because little could shine through.
    const rim = pixels.filter(([, , , alpha]) => alpha! > 40 && alpha! < 250)
    // Without a rim the minimum below would be taken of nothing and pass any test.
    expect(rim.length).toBeGreaterThan(3)
    // Red is enough: the figures are white, and whatever could mix in, black or green, has none.
    return Math.min(...rim.map(([red]) => red!))
  }

  it.each([
    ['linearWipe', { transition: 100 }],
    ['irisWipe', { radius: 0 }],
  ])('%s under a soft mask fades without darkening', async (id, params) => {
    // Goes around the square from corner to corner: 20/20, 20/60, 60/60, 60/20. Turning y around
    // on the second side keeps the outline from crossing itself.
    const square = [20, 60].flatMap((x) => [20, 60].map((y) => ({ x, y: x === 20 ? y : 80 - y })))
    const bezierMasks = [{ id: 'middle', name: 'Mitte', vertices: square, closed: true, feather: 4 }]
    const white = Array.from({ length: 40 }, () => Array<string>(40).fill('#ffffff'))
    // The wipe is complete, so the white goes away inside the mask. Along its soft edge just alpha
    // may fall, while the colour stays white.
    const { pixels } = await draw(white, [[id, params, { maskIds: ['middle'] }]], { bezierMasks })
    expect(darkestRim(pixels)).toBeGreaterThan(245)
  })

  it.each<[string, object?]>([
    ['bulge', { radius: 20 }],
    ['twist', { radius: 20 }],
    ['wave', { amplitudeX: 3, amplitudeY: 2 }],
    ['turbulentDisplace'],
    ['fisheye'],
    ['directional-blur', { angle: 30 }],
    ['radial-blur', { amount: 80 }],
    ['zoom-blur', { amount: 80 }],
    ['blur'],
  ])('%s keeps the colour of a cut-out up to its rim', async (id, params) => {
    // A white disc away from the middle. The word transparent means clear black, so an effect that
    // mixes colours without weighing them by alpha gets a dark rim.
    const cutOut = Array.from({ length: 40 }, (_, y) =>
      Array.from({ length: 40 }, (_, x) => (Math.hypot(x - 19, y - 16) < 11 ? '#ffffff' : 'transparent')),
    )
    expect(darkestRim((await draw(cutOut, [[id, params]])).pixels)).toBeGreaterThan(245)
  })

  it.each<[string, [string, object?][]]>([
    ['hue', [['keylight', { edgeFeather: 3 }]]],
    ['brightness', [['lumaKey', { keyType: 'key-out-darker', threshold: 200, edgeFeather: 3 }]]],
    ['hue, refined', [['keylight', { edgeFeather: 0 }], ['refineEdge']]],
    [
      'hue, choked',
      [
        ['keylight', { edgeFeather: 0 }],
        ['matteChoker', { geometricSoftness: 4 }],
      ],
    ],
  ])('the soft rim of a key by %s shows nothing of the background', async (_, stack) => {
    // The same disc on pure green, which has no red: any green left in the rim lowers its red.
    const onGreen = Array.from({ length: 40 }, (_, y) =>
      Array.from({ length: 40 }, (_, x) => (Math.hypot(x - 19, y - 16) < 11 ? '#ffffff' : '#00ff00')),
    )
    expect(darkestRim((await draw(onGreen, stack)).pixels)).toBeGreaterThan(245)
  })

  it('a small copy is sharpened as much as the film', async () => {
    /** How much higher waves are afterwards; four of them fill the picture. */
    const gainAt = async (width: number) => {
      // Eight pi across the width are four waves, taken at the middle of each pixel, 80 codes up
      // and down around 128.
      const greys = Array.from({ length: width }, (_, x) =>
        Math.round(128 + 80 * Math.sin((8 * Math.PI * (x + 0.5)) / width)),
      )
      const waves = greys.map((grey) => `rgb(${grey} ${grey} ${grey})`)
      // The scale tells the effect how small the copy is: 1 for 64 pixels, 0.5 for 32.
      const { pixels } = await draw([waves], [['sharpen', { amount: 100 }]], { scale: width / 64 })
      // The height of the crests above 128 after the effect, divided by the height before.
      return (Math.max(...pixels.map(([red]) => red!)) - 128) / (Math.max(...greys) - 128)
    }
    const film = await gainAt(64)
    // Two copies that weren't sharpened at all would agree as well, so the film has to gain more
    // than a tenth.
    expect(film).toBeGreaterThan(1.1)
    expect(Math.abs((await gainAt(32)) - film)).toBeLessThan(0.05)
  })

  it('a matte shrinks by half a pixel where the picture is half as large', async () => {
    const row = ['#ffffff', '#ffffff', 'transparent']
    const { pixels } = await draw([row], [['simpleChoker', { chokeAmount: 1 }]], { scale: 0.5 })
    // Tens of codes are compared to allow for rounding: 255 gives 26, about 128 gives 13. The last
    // white pixel loses half its alpha, as one pixel of the film is half a pixel here.
    expect(pixels.map(([, , , alpha]) => Math.round(alpha! / 10))).toEqual([26, 13, 0])
  })

  it('softens the area of an effect by its corners', async () => {
    const corners = [
      [0, 0, 0],
      [50, 0, 0],
      [50, 100, 8],
      [0, 100, 8],
    ].map(([x, y, feather]) => ({ x: x!, y: y!, feather }))
    // The upper corners are sharp and the lower ones soft, so the edge in the middle has to grow
    // wider on its way down.
    const bezierMasks = [{ id: 'left', name: 'Links', vertices: corners, closed: true }]
    const black = Array.from({ length: 60 }, () => Array<string>(60).fill('#000000'))
    const { pixels } = await draw(black, [['invert', {}, { maskIds: ['left'] }]], { bezierMasks })
    // Counts the pixels around the edge at column 30 that are neither black nor white, which is
    // how wide the edge is in that line.
    const greysIn = (row: number) =>
      pixels.slice(row * 60 + 10, row * 60 + 50).filter(([red]) => red! > 12 && red! < 243).length
    // Near the top the edge must be less than half as wide as far down.
    expect(greysIn(3)).toBeLessThan(greysIn(45) / 2)
  })

  it('goes on after the graphics context was lost, also in the middle of a frame', async () => {
    const pixels = await app.page.evaluate(() => {
      const { renderClipEffects, effect, picture, frame } = effects
      const red = () => {
        const drawn = renderClipEffects(picture([['#ff0000']]), [effect('invert')], frame)
        return effects.pixels(drawn.picture, 1, 1)[0]
      }
      // Kept aside so that the replaced method can put it back and still call it.
      const { readPixels } = WebGL2RenderingContext.prototype
      WebGL2RenderingContext.prototype.readPixels = function (...args: unknown[]) {
        // Puts the real method back first: the context is lost just once, and later readings run
        // as usual.
        WebGL2RenderingContext.prototype.readPixels = readPixels
        this.getExtension('WEBGL_lose_context')!.loseContext()
        // Goes on with the reading after the loss, as a driver failing in the middle of a frame
        // would have it.
        return (readPixels as (...args: unknown[]) => void).apply(this, args)
      }
      // The first picture loses its context on the way, the second is begun afterwards. Both must
      // show red inverted, which is cyan.
      return [red(), red()]
    })
    expect(pixels).toEqual([
      [0, 255, 255, 255],
      [0, 255, 255, 255],
    ])
  })

  it.each([-1000, 100_000])(
    'answer soon with %i in all their numbers',
    async (number) => {
      const slow = await app.page.evaluate((number) => {
        const { renderClipEffects, effect, allEffects, testPicture, frame } = effects
        const source = testPicture(480, 270)
        return allEffects.flatMap((id) => {
          // Takes the parameters out, so that the numbers among them can be replaced while
          // switches, colours and choices stay as they are.
          const { params, ...instance } = effect(id)
          const extreme = Object.entries(params).map(([name, value]) => [
            name,
            typeof value === 'number' ? number : value,
          ])
          const started = performance.now()
          renderClipEffects(source, [{ ...instance, params: Object.fromEntries(extreme) }], frame)
          const seconds = (performance.now() - started) / 1000
          // Names an effect together with its time if it took more than 20 seconds, so a failure
          // lists all the slow ones at once.
          return seconds > 20 ? [`${id}: ${seconds.toFixed(1)} s`] : []
        })
      }, number)
      expect(slow).toEqual([])
    },
    600_000,
  )

  it('names what nobody can draw and draws the rest', async () => {
    // The unknown effect stands between two that cancel each other out. Red comes back only if the
    // second invert still runs; stopping at the gap would leave cyan.
    const drawn = await draw([['#ff0000']], [['invert'], ['invert', {}, { effectId: 'gone' }], ['invert']])
    expect(drawn).toEqual({ pixels: [[255, 0, 0, 255]], undrawn: ['gone'] })
  })
})
