/*
 * Drives the preview page inside the running app and checks, by the grey of its pixels, which
 * frame of a film is shown. The numbered films carry a grey for their frame number, which numberOf
 * turns back into that number. With true as the second argument of show, a test seeks, awaits
 * settle and reads the canvas once; without it, the picture comes in its own time and is polled.
 * One app and one page serve the whole run, so each test first puts its own state in place with
 * show, and whatever it changes outside of that state has to be put back.
 */
import { writeFileSync } from 'node:fs'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import { film, numberedFilm, numberOf, timelineOf } from './numbered'
import './preview-page'

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // The tests call the global preview inside of the page, so none may start before its script has
  // set it.
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app.stop())

// The rate goes to the film as text, so that 30000/1001 stays exact, while the timeline gets the
// number, here rounded to 29.97.
describe.each([
  ['30', 30],
  ['24', 24],
  ['30000/1001', 29.97],
  ['60', 60],
])('a film with %s frames a second', (rate, fps) => {
  // The numbers are expected to begin again after 100 frames: frame 137 has to read as 37. The 300
  // frames go through them three times, which takes 5 s of film at 60 frames a second and 12.5 s
  // at 24.
  test('is exported frame by frame', async () => {
    const greys = await app.page.evaluate(
      async (state, fps) => {
        preview.show(state, true)
        const greys: number[] = []
        for (let frame = 0; frame < 300; frame++) {
          // For the 29.97 timeline fps is 30000/1001 in here, so that the moments fall on the
          // film's real frames: frame 299 is sought at 9.976633 s, where 29.97 would give 9.976643
          // s.
          preview.seek(frame / fps)
          // The pixel is read right after this without any retry, so the canvas has to hold the
          // new frame by then and not the one before.
          await preview.api.settle({ untilShown: false })
          const canvas = document.querySelector('canvas')!
          greys.push(canvas.getContext('2d')!.getImageData(160, 90, 1, 1).data[0]!)
        }
        return greys
      },
      timelineOf(numberedFilm(app, rate), fps, [{}]),
      fps % 1 ? 30000 / 1001 : fps,
    )
    expect(greys.map(numberOf)).toEqual(greys.map((_, frame) => frame % 100))
  })
})

test('a film may also go back by a frame', async () => {
  const greys = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      const greys: number[] = []
      // One step forward, a jump of 19, one step back, then 18 back to a frame that was shown
      // before.
      for (const frame of [30, 31, 50, 49, 31]) {
        preview.seek(frame / 30)
        await preview.api.settle({ untilShown: false })
        greys.push(document.querySelector('canvas')!.getContext('2d')!.getImageData(160, 90, 1, 1).data[0]!)
      }
      return greys
    },
    timelineOf(numberedFilm(app, '30'), 30, [{}]),
  )
  expect(greys.map(numberOf)).toEqual([30, 31, 50, 49, 31])
})

/**
 * For shownAfterSeek, where the picture is drawn on a canvas and not shown by a video element. The
 * canvas is known by its width, so the film has to be 320 wide.
 */
const DECODED = 'canvas[width="320"]:not([data-scrub-picture])'

/** Waits until the shown picture of the only video is the wanted one; answers what is shown in the end. */
async function shownAfterSeek(time: number, wanted: number, shownBy = 'video'): Promise<number> {
  // No frame has the number -1, so the loop runs at least once. After 40 attempts of at least 25
  // ms each it gives up without throwing; the caller's expectation then fails with the number that
  // was really there.
  let shown = -1
  for (let attempt = 0; attempt < 40 && shown !== wanted; attempt++) {
    const grey = await app.page.evaluate(
      async (time, shownBy) => {
        // Sought anew in each attempt, with the same time, so the playhead is held there while the
        // picture loads.
        preview.seek(time)
        await new Promise((resolve) => setTimeout(resolve, 25))
        const picture = document.querySelector<HTMLVideoElement>(shownBy)
        // There may be no such element yet just after show. The grey of 0 then goes through
        // numberOf like a real one, and the next attempt looks again.
        if (!picture) return 0
        const context = new OffscreenCanvas(1, 1).getContext('2d')!
        // The whole picture is shrunk to one pixel, so the size of the film does not matter, and
        // one channel is enough for a grey.
        context.drawImage(picture, 0, 0, 1, 1)
        return context.getImageData(0, 0, 1, 1).data[0]!
      },
      time,
      shownBy,
    )
    shown = numberOf(grey)
  }
  return shown
}

test('a stopped playhead shows its own frame, one step further the next one', async () => {
  await app.page.evaluate((state) => preview.show(state), timelineOf(numberedFilm(app, '30'), 30, [{}]))
  // Two single steps forward, one back and a far jump back, each from the frame that the last one
  // left.
  for (const frame of [40, 41, 42, 41, 7]) expect(await shownAfterSeek(frame / 30, frame)).toBe(frame)
})

test('a recording that still grows has no index yet, and shows the frame of the playhead all the same', async () => {
  const film = numberedFilm(app, '30')
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=10', '-c:a', 'pcm_s16le']
  // Keyframes are at most 60 frames apart, so frames between them can only be reached by decoding
  // from an earlier one. The output goes to a pipe, where the muxer cannot go back to complete
  // what it wrote at the start.
  const recorded = ffmpeg('-i', film, ...sound, '-c:v', 'libx264', '-g', '60', '-f', 'matroska', '-')
  // Without its last 5000 bytes the file ends in the middle, like one that is still being written.
  writeFileSync(`${film}.mkv`, recorded.subarray(0, -5000))
  const { media, ...state } = timelineOf(`${film}.mkv`, 30, [{}])
  // The state is the usual one but for isGrowing, which marks its media as unfinished.
  await app.page.evaluate((state) => preview.show(state), {
    ...state,
    media: [{ ...media![0]!, isGrowing: true }],
  })
  // Read from the canvas: the third jump goes far ahead and the others go back, so frames are not
  // merely met in passing.
  for (const frame of [40, 15, 95, 7]) expect(await shownAfterSeek(frame / 30, frame, DECODED)).toBe(frame)
})

test('a jump keeps the last picture until the next one is there, however late', async () => {
  // The widths differ so that videoWidth tells which film is on screen: 320 is the first, 640 the
  // second.
  const [first, second] = ['320x180', '640x360'].map((size) => numberedFilm(app, '30', size))
  const { media, ...state } = timelineOf(first!, 30, [
    { duration: 2 },
    { start: 10, duration: 2, mediaId: 'second' },
  ])
  // Both media claim the same size, larger than either file, so the state itself does not tell
  // them apart by size.
  const large = { ...media![0]!, width: 1920, height: 1080 }
  await app.page.evaluate(
    (state) => {
      // Where the test before stood, the second film would have its picture early.
      preview.seek(0)
      preview.show(state)
    },
    { ...state, media: [large, { ...large, id: 'second', path: second! }] },
  )
  // The first film has to be on screen before the network slows down, or there would be no last
  // picture to keep.
  expect(await shownAfterSeek(0.5, 15)).toBe(15)
  const network = await app.page.createCDPSession()
  // Only the latency changes; a throughput of -1 means no limit.
  const delay = (latency: number) =>
    network.send('Network.emulateNetworkConditions', {
      latency,
      offline: false,
      downloadThroughput: -1,
      uploadThroughput: -1,
    })
  await network.send('Network.enable')
  await delay(1500)
  const seen = await app.page.evaluate(async () => {
    // A set keeps the order in which values first came. It gathers each width seen, once per
    // animation frame, until the second film shows. A moment without a visible, loaded video would
    // add a 0 and break the expected [320, 640].
    const seen = new Set<number>()
    // The second clip lies from 10 to 12 s, so this lands in its middle.
    preview.seek(11)
    while (!seen.has(640)) {
      const shown = [...document.querySelectorAll('video')].find(
        (video) => video.readyState >= 2 && video.checkVisibility({ visibilityProperty: true }),
      )
      seen.add(shown?.videoWidth ?? 0)
      await new Promise(requestAnimationFrame)
    }
    return [...seen]
  })
  // The page is shared, so the delay must not stay on for the tests that follow.
  await delay(0)
  expect(seen).toEqual([320, 640])
})

test('a still frame keeps its picture, whether the playhead stands or moves', async () => {
  // The frozen moment is frame 40 at 30 frames a second. At 2 s a running clip would show frame
  // 60, so 40 can only come from the freeze.
  const still = { type: 'image', isFreezeFrame: true, freezeSourceTime: 40 / 30 } as const
  await app.page.evaluate((state) => preview.show(state), timelineOf(numberedFilm(app, '30'), 30, [still]))
  expect(await shownAfterSeek(2, 40)).toBe(40)
  // Really plays up to 3 s, to show that a running clock does not move the picture on either. At 4
  // s it still has to be frame 40.
  await app.page.evaluate(async () => {
    preview.clock.play()
    while (preview.clock.getTime() < 3) await new Promise(requestAnimationFrame)
    preview.clock.pause()
  })
  expect(await shownAfterSeek(4, 40)).toBe(40)
})

test('slowed pictures are mixed where the clip wants it', async () => {
  // At half speed, timeline frames 20 and 22 fall on source frames 10 and 11, and 21 falls on
  // 10.5. Its grey has to lie strictly between the other two; without mixing it would equal one of
  // them.
  const slow = { speed: { mode: 'standard', rate: 0.5 }, frameBlending: 'frame-mix' } as const
  const greys = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      const greys: number[] = []
      for (const frame of [20, 21, 22]) {
        preview.seek(frame / 30)
        await preview.api.settle({ untilShown: false })
        greys.push(document.querySelector('canvas')!.getContext('2d')!.getImageData(160, 90, 1, 1).data[0]!)
      }
      return greys
    },
    timelineOf(numberedFilm(app, '30'), 30, [slow]),
  )
  expect(greys[1]).toBeGreaterThan(greys[0]!)
  expect(greys[1]).toBeLessThan(greys[2]!)
})

test('a clip that cannot be drawn fails the frame of a film and is named', async () => {
  const failure = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      // The rejection is turned into its message, and success into an empty text, which does not
      // contain the clip's id and so fails the test.
      return preview.api.settle().then(
        () => '',
        (error: Error) => error.message,
      )
    },
    timelineOf('/nowhere/missing.mp4', 30, [{ id: 'lost' }]),
  )
  expect(failure).toContain('lost')
})

test('clips inside of nested compositions move with their own in point and speed', async () => {
  const path = numberedFilm(app, '30')
  // One second into the nest, the inner clip is at 1 + 1 × 2 = 3 s of its film, which is frame 90.
  // Without the in point it would be 60, without the speed also 60.
  const inner = timelineOf(path, 30, [{ inPoint: 1, outPoint: 13, speed: { rate: 2 } }])
  const grey = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      preview.seek(1)
      await preview.api.settle()
      return document.querySelector('canvas')!.getContext('2d')!.getImageData(160, 90, 1, 1).data[0]!
    },
    {
      ...inner,
      tracks: [
        {
          ...inner.tracks![0]!,
          clips: [{ id: 'nest', type: 'precomp', compositionId: 'in', start: 0, duration: 5 }],
        },
      ],
      compositions: [
        {
          id: 'in',
          name: 'in',
          tracks: inner.tracks!,
          duration: 5,
          frameRate: 30,
          backgroundColor: '#000',
          resolution: { width: 1920, height: 1080 },
        },
      ],
    } satisfies Partial<EditorState>,
  )
  expect(numberOf(grey)).toBe(90)
})

test('an animated image moves with the timeline, not by itself', async () => {
  // Ten frames a second, each brighter by 10 in luma: at 0.55 s frame 5 has 70, at 1.55 s frame 15
  // has 170.
  const path = film(app, 'bewegt.gif', [
    '-f',
    'lavfi',
    '-i',
    "color=black:s=32x18:r=10:d=2,geq=lum='20+10*N':cb=128:cr=128",
  ])
  const { tracks, ...state } = timelineOf(path, 30, [{ type: 'image', duration: 2 }])
  const media = [{ ...state.media![0]!, type: 'image' as const }]
  const greys = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      const greys: number[] = []
      // The first moment comes again at the end. An image that ran by its own clock would have
      // moved on meanwhile, and the exact match would fail.
      for (const time of [0.55, 1.55, 0.55]) {
        preview.seek(time)
        await preview.api.settle()
        const canvas = document.querySelector<HTMLCanvasElement>('canvas[role=img]')!
        greys.push(canvas.getContext('2d')!.getImageData(16, 9, 1, 1).data[0]!)
      }
      return greys
    },
    { ...state, tracks, media },
  )
  expect(greys[1]! - greys[0]!).toBeGreaterThan(80)
  expect(greys[2]).toBe(greys[0])
})

test('an animated image that takes the place of another is seen at once', async () => {
  const [dark, light] = [60, 200].map((grey) => {
    // Adding N makes each of the ten frames a little different, so the image really is animated,
    // yet the dark one stays below 70 in luma and the light one starts at 200.
    const picture = `color=black:s=32x18:r=10:d=1,geq=lum='${grey}+N':cb=128:cr=128`
    return film(app, `grau-${grey}.gif`, ['-f', 'lavfi', '-i', picture])
  })
  const { tracks, media } = timelineOf(dark!, 30, [{ type: 'image', duration: 2 }])
  const item = { ...media![0]!, type: 'image' as const }
  // Gives 0 as long as there is no canvas or context, so polling goes on instead of throwing.
  const greyNow = () =>
    app.page.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('canvas[role=img]')
      return canvas?.getContext('2d')?.getImageData(16, 9, 1, 1).data[0] ?? 0
    })
  await app.page.evaluate((state) => preview.show(state), { fps: 30, tracks, media: [item] })
  await expect.poll(greyNow).toBeGreaterThan(30)
  // Only the media change: the clip and the media id stay, and just the path leads to the other
  // file. The dark image was waited for first, so this is a real exchange.
  await app.page.evaluate((state) => preview.change(state), { media: [{ ...item, path: light! }] })
  await expect.poll(greyNow).toBeGreaterThan(150)
})

test('an emoji is whole in the first frame that shows it', async () => {
  const clip = { id: 'c', type: 'sticker' as const, start: 1, duration: 1, props: { emoji: '🦉' } }
  const isWhole = await app.page.evaluate(
    async (state) => {
      preview.show(state, true)
      preview.seek(1)
      await preview.api.settle({ untilShown: false })
      // An img has a naturalWidth of 0 until its picture is loaded. It is read once right after
      // settle, at the very start of the clip, so a late picture fails.
      return document.querySelector('img')!.naturalWidth > 0
    },
    { fps: 30, tracks: [{ id: 't', name: 't', type: 'video' as const, clips: [clip] }] },
  )
  expect(isWhole).toBe(true)
})
