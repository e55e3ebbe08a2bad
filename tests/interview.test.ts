/*
 * Cuts a synthetic interview by mouse and keys, exports it and checks that picture and sound still
 * belong together. The setup makes a talk, a camera film with numbered frames and a recorder file
 * that runs three seconds behind, and saves them as a project. After the export, watch() reads
 * from the pictures which moment of the talk is seen and measures how well the sound fits it. The
 * distance between film time and talk time then shows what was cut out.
 */
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { ffmpeg, prepareTests, pressKeys, testFolder } from './helpers'
import { likeness, numberedFilm, picturesOf, RATE, soundOf } from './talk'

const folder = testFolder('interview')
const [talk, camera, recorder] = ['talk.wav', 'Kamera.mp4', 'Rekorder.wav'].map((name) => join(folder, name))
const SECONDS = 48
/** The recorder was started earlier. */
const AHEAD_S = 3
let app: RunningApp
let page: Page

function record() {
  // The numbers run 0, 37, 74, 10 and so on. As 101 is prime they don't repeat within 48
  // sentences, so no two stretches of the talk are worded alike.
  const words = Array.from(
    { length: SECONDS },
    (_, i) => `Das ist Satz ${(i * 37) % 101}, und er geht weiter.`,
  )
  execFileSync('espeak-ng', ['-v', 'de', '-w', join(folder, 'said.wav'), words.join(' ')])
  ffmpeg('-i', join(folder, 'said.wav'), '-t', String(SECONDS), '-ar', '48000', talk!)
  ffmpeg('-i', talk!, '-af', `adelay=${AHEAD_S * 1000}:all=1`, recorder!)
  numberedFilm(talk!, camera!, SECONDS)
}

async function makeProject([film, sound]: string[], seconds: number, ahead: number) {
  const path = localStorage.getItem('dev_editor_project')!
  const [picture, voice] = await Promise.all(
    [film!, sound!].map(async (file) => {
      const asset = await desktopApi!.assetAPI.import(path, file, 'copy')
      if (!asset.success) throw new Error(asset.error)
      return asset.uuid
    }),
  )
  const clip = (id: string, type: string, mediaId: string, from: number) => ({
    id,
    type,
    mediaId,
    title: id,
    start: 0,
    duration: seconds,
    inPoint: from,
    sourceIn: from,
    outPoint: from + seconds,
    sourceOut: from + seconds,
  })
  // Muted, so that the film's sound comes from the recorder. Were the camera heard as well, it
  // could hide a recorder that is out of step.
  const filmed = { ...clip('Kamera', 'video', picture!, 0), audio: { muted: true } }
  const tracks = [
    { id: 't1', name: 'Main Track', type: 'video', clips: [filmed] },
    { id: 'a1', name: 'Audio 1', type: 'audio', clips: [clip('Rekorder', 'audio', voice!, ahead)] },
  ]
  await desktopApi!.timelineAPI.save(path, { tracks, fps: 25, projectDuration: seconds } as never)
}

prepareTests(async () => {
  record()
  app = await startApp({ devPage: 'editor-window' })
  page = app.page
  await page.waitForSelector('text/Noch keine Medien')
  await page.evaluate(makeProject, [camera!, recorder!], SECONDS, AHEAD_S)
  await page.reload()
  await page.waitForSelector('[data-clip-id="Rekorder"]')
})

/** Each half second of a film: which moment of the talk is seen, and whether that is what is heard. */
function watch(film: string) {
  const [seen, heard, said] = [picturesOf(film), soundOf(film), soundOf(talk!)]
  const moments: { time: number; moment: number; alike: number }[] = []
  // Steps by 12 frames, which is 0.48 s, and stops early enough that the frame 9 further on still
  // exists.
  for (let frame = 6; frame < seen.length - 12; frame += 12) {
    const found = seen[frame]!
    // Over a cut two moments are heard.
    if (seen[frame + 9] !== found + 9) continue
    const spoken = Math.round((found / 25) * RATE)
    // Pauses are passed over, since likeness says nothing about silence.
    if (!said.subarray(spoken, spoken + RATE * 0.3).some((level) => Math.abs(level) > 500)) continue
    // Allows the sound to lie up to 640 samples off either way, in steps of 8, and keeps the best
    // match.
    const lags = Array.from({ length: 161 }, (_, i) => (i - 80) * 8)
    const [at, from] = [frame, found].map((each) => Math.round((each / 25) * RATE))
    const alike = Math.max(...lags.map((lag) => likeness(heard, at!, said, from! + lag, RATE * 0.3)))
    moments.push({ time: frame / 25, moment: found / 25, alike })
  }
  return moments
}

async function goTo(seconds: number) {
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type(String(seconds))
  await page.keyboard.press('Enter')
}

test('an interview that was cut by mouse and keys says in the film what its pictures show', async () => {
  await page.click('[data-clip-id="Kamera"]')
  await pressKeys(page, 'Control+KeyA')
  await pressKeys(page, 'Control+KeyL')
  // A sentence goes out of the middle, then the ends of two pieces.
  for (const time of [10, 14, 30]) {
    await goTo(time)
    await pressKeys(page, 'Control+KeyK')
  }
  // The part from 10 to 14 s: the second half of the first cut, and of that the first half of the
  // next.
  const sentence = '[data-clip-id^="Kamera_b_a"]'
  // The timeline is scrolled to where the playhead is.
  await goTo(11)
  await page.locator(sentence).click()
  await pressKeys(page, 'Shift+Delete')
  await page.waitForSelector(sentence, { hidden: true })
  // With those 4 s gone, the middle piece lies at 10 to 26 s and holds the talk from 14 to 30 s.
  // Trimming its start at 13 s and then its end at 20 s takes 3 s off each side.
  await goTo(13)
  await page.keyboard.press('q')
  await goTo(20)
  await page.keyboard.press('w')

  await pressKeys(page, 'Control+KeyE')
  const film = join(folder, 'Interview.mp4')
  app.chooseFiles([film])
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  await page.locator('[role=dialog] ::-p-text(Video exportiert)').setTimeout(300_000).wait()
  const moments = watch(film)
  expect(moments.filter(({ alike }) => alike < 0.8)).toEqual([])
  // What was cut out is missing, and nothing else.
  const gone = moments.map(({ time, moment }) => Math.round(moment - time))
  // Up to 10 s nothing is missing. Then 4 + 3 = 7 s are gone, and from 20 s on another 3, which
  // makes 10. A Set keeps the order of first appearance, so the order of the pieces is checked as
  // well.
  expect([...new Set(gone)]).toEqual([0, 7, 10])
})
