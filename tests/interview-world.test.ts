/*
 * Builds an interview from synthetic speech, edits it in the running app as a user would, exports
 * it and checks the film against the speech it was made from. The spoken sentences, with their
 * times in the talk, are the reference: record() fills them, interview() lays clips over them, and
 * heard() maps them to film time after each edit. The camera film shows numbered frames, so a
 * picture tells which moment of the talk it comes from, and the sound is compared with the talk's
 * own samples. The steps of the test build on each other, so their order matters.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { readCaptions } from '@/common/captions'
import type { EditorState, TimelineClip } from '@/common/project'
import type { currentProject as openProject } from '@/making/world/projects'
import { startCloud } from '@/platform/standins/cloud'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, ffprobe, foldersIn, prepareTests, pressKeys, testFolder } from './helpers'
import { placeOnTimeline, type Sentence, writeDown } from './sentences'
import { likeness, numberedFilm, picturesOf, RATE, soundOf } from './talk'

declare const currentProject: typeof openProject
declare const setApiKey: (service: string, key: string) => Promise<void>

const folder = testFolder('interview-world')
const [talk, camera, recorder] = ['talk.wav', 'Kamera.mp4', 'Rekorder.wav'].map((name) =>
  join(folder, name),
) as [string, string, string]
/** The recorder was started earlier. */
const AHEAD_S = 3
/**
 * Seconds of silence before the first sentence and after each one. Cuts are placed in the middle,
 * 0.2 s from the nearest speech, so that they don't clip a word.
 */
const PAUSE = 0.4
let outside: Awaited<ReturnType<typeof startCloud>>
let app: RunningApp
let page: Page

/**
 * Empty until record() has run in the setup. The index is row of WHAT times ten plus place in WHO,
 * so 17 is Heike in the second row: "Heike holt Wasser vom Brunnen".
 */
let sentences: Sentence[] = []

const WHO = ['Anna', 'Bernd', 'Clara', 'David', 'Emma', 'Frieda', 'Gustav', 'Heike', 'Ida', 'Jonas']
const WHAT = [
  ['backt heute frisches Brot', 'bakes fresh bread today'],
  ['holt Wasser vom Brunnen', 'fetches water from the well'],
  ['ruft beim Nachbarn an', 'calls the neighbour'],
  ['schneidet den alten Film', 'cuts the old film'],
  ['lacht über ihren Hund', 'laughs about the dog'],
  ['sucht den roten Schal', 'looks for the red scarf'],
]

/** Two people take turns. */
function record(): Sentence[] {
  // Runs along the talk as its parts are joined. It must start after the first pause and grow by
  // exactly what is put into the parts list, or the noted times drift away from the sound.
  let from = PAUSE
  const pause = join(folder, 'pause.wav')
  ffmpeg('-f', 'lavfi', '-i', 'anullsrc=r=22050:cl=mono', '-t', `${PAUSE}`, pause)
  const parts = [`file '${pause}'`]
  const spoken = WHAT.flatMap(([german, english], what) =>
    WHO.map((who, at) => {
      const wav = join(folder, `${what}-${at}.wav`)
      const voice = what % 2 ? 'de+f2' : 'de'
      execFileSync('espeak-ng', ['-v', voice, '-s', '190', '-w', wav, `${who} ${german}.`])
      // The length is measured from the file, since it depends on how the voice speaks the
      // sentence.
      const to = from + Number(ffprobe(wav, 'format=duration'))
      parts.push(`file '${wav}'`, `file '${pause}'`)
      const sentence = { german: `${who} ${german}`, english: `${who} ${english}`, from, to }
      from = to + PAUSE
      return sentence
    }),
  )
  writeFileSync(join(folder, 'parts.txt'), parts.join('\n'))
  ffmpeg('-f', 'concat', '-safe', '0', '-i', join(folder, 'parts.txt'), '-ar', '48000', talk)
  // Puts three seconds of silence in front, so a moment t of the talk lies at t + 3 in the
  // recorder's file. Clips of the recorder add AHEAD_S to their in point to make up for it.
  ffmpeg('-i', talk, '-af', `adelay=${AHEAD_S * 1000}:all=1`, recorder)
  // By now the running time includes the pause after the last sentence, so it is the length of the
  // whole talk.
  numberedFilm(talk, camera, from)
  return spoken
}

/** First and last sentence of each piece, and by how much its picture comes later than its sound. */
const PIECES = [
  [0, 7, 0],
  [10, 17, -0.8],
  [20, 27, 0.6],
  [30, 37, 0],
  [40, 47, -0.6],
] as const

/** An interview as it stands after the first cut. */
function interview() {
  let time = 0
  // Rounds to the film's 25 frames a second: 1.23 s is 30.75 frames, which becomes frame 31 at
  // 1.24 s. Both ends of a piece are rounded before they are subtracted, so its length is whole
  // frames too.
  const frame = (seconds: number) => Math.round(seconds * 25) / 25
  const pieces = PIECES.map(([first, last, later]) => {
    const from = frame(sentences[first]!.from - PAUSE / 2)
    const length = frame(sentences[last]!.to + PAUSE / 2) - from
    time += length
    return { start: time - length, from, length, later }
  })
  const clip = (id: string, type: string, start: number, duration: number, from: number) => ({
    id,
    type,
    title: id,
    start,
    duration,
    inPoint: from,
    sourceIn: from,
    outPoint: from + duration,
    sourceOut: from + duration,
  })
  // A picture that comes later starts later in the film and in its source by the same amount, so
  // it stays in step with its sound. Its end moves with the start of the next one, which leaves no
  // gap or overlap: piece 1 begins 0.8 s early and ends 0.6 s late, so piece 0 gives up its last
  // 0.8 s and piece 2 starts 0.6 s in.
  const pictures = pieces.map(({ start, from, length, later }, i) => ({
    ...clip(`P${i}`, 'video', start + later, length - later + (pieces[i + 1]?.later ?? 0), from + later),
    audio: { muted: true },
  }))
  // The sounds ignore the shift of the pictures and meet at the bounds of the pieces. That
  // difference is what makes the J- and L-cuts.
  const beside = (id: string, ahead: number, volume: number) =>
    pieces.map(({ start, from, length }, i) => ({
      ...clip(`${id}${i}`, 'audio', start, length, from + ahead),
      props: { volume },
    }))
  const names = [1, 12, 30].map((start, i) => ({
    ...clip(`Name${i}`, 'text', start, 3, 0),
    props: { text: `Name ${i}`, fontSize: 12, posY: 30 },
  }))
  const markers = [0, 1, 3].map((i) => ({
    id: `m${i}`,
    time: pictures[i]!.start,
    label: `Kapitel ${i}`,
    isChapter: true,
  }))
  return {
    pictures,
    cutaways: [6, 24].map((start, i) => clip(`Schnitt${i}`, 'video', start, 1.6, 1 + i)),
    camera: beside('K', 0, 20),
    recorder: beside('R', AHEAD_S, 100),
    names,
    markers,
    linkedPairs: pictures.flatMap(({ id }, i) =>
      ['K', 'R'].map((sound) => ({ videoClipId: id, audioClipId: `${sound}${i}` })),
    ),
    duration: time,
  }
}

/**
 * Runs inside the page, where the constants and functions of this module don't exist. Whatever it
 * needs from here has to come in as a serializable argument.
 */
async function makeProject(files: string[], film: ReturnType<typeof interview>) {
  const path = localStorage.getItem('dev_editor_project')!
  // Promise.all keeps the order of the files, whichever import ends first, so each name gets the
  // id of its own file.
  const [camera, recorder, street] = await Promise.all(
    files.map(async (file) => {
      const asset = await desktopApi!.assetAPI.import(path, file, 'copy')
      if (!asset.success) throw new Error(asset.error)
      return asset.uuid
    }),
  )
  const of = <Clip>(clips: Clip[], mediaId?: string) => clips.map((clip) => ({ ...clip, mediaId }))
  const track = (id: string, name: string, type: string, clips: unknown[]) => ({ id, name, type, clips })
  // The helpers below find clips by these track ids: t1 holds the pictures and a2 the recorder,
  // which is what heard() goes by.
  const tracks = [
    { ...track('names', 'Namen', 'text', film.names), syncLock: true },
    { ...track('v2', 'Video 2', 'video', of(film.cutaways, street)), syncLock: true },
    track('t1', 'Main Track', 'video', of(film.pictures, camera)),
    track('a1', 'Audio 1', 'audio', of(film.camera, camera)),
    track('a2', 'Audio 2', 'audio', of(film.recorder, recorder)),
  ]
  const { linkedPairs, markers, duration } = film
  const canvasSettings = { width: 640, height: 360, fps: 25, aspectRatio: '16:9', backgroundColor: '#000000' }
  await desktopApi!.timelineAPI.save(path, {
    tracks,
    fps: 25,
    projectDuration: duration,
    linkedPairs,
    markers,
    canvasSettings,
  } as never)
}

prepareTests(async () => {
  // Must come first: interview() reads the sentences, and the imports need the files that are
  // written here.
  sentences = record()
  outside = await startCloud()
  app = await startApp({ ...foldersIn(folder), devPage: 'generation', env: outside.env })
  page = app.page
  await page.waitForSelector('body[data-generation]')
  await page.evaluate(() => setApiKey('assemblyai', 'key'))
  await page.waitForSelector('text/Noch keine Medien')
  const street = join(folder, 'Straße.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'color=gray:s=320x180:r=25:d=8', '-preset', 'ultrafast', street)
  await page.evaluate(makeProject, [camera, recorder, street], interview())
  // The timeline was saved behind the back of the open editor. After the reload it is read from
  // the project, and the clip P0 shows that it has arrived.
  await page.reload()
  await page.waitForSelector('body[data-generation]')
  await page.waitForSelector('[data-clip-id=P0]')
})

type Placed = TimelineClip & { track: string }
const state = () =>
  page.evaluate(() => {
    const { tracks, markers, compositions } = currentProject.get()!.state()
    return { tracks, markers, compositions } as EditorState
  })
const clips = async (): Promise<Placed[]> =>
  (await state()).tracks.flatMap(({ clips, id }) => clips.map((clip) => ({ ...clip, track: id })))
const german = async () =>
  (await clips()).filter(({ id, props }) => id.startsWith('cap_') || props?.heardText !== undefined)

/** What the recorder is heard to say, at its time in the film. */
async function heard(): Promise<Sentence[]> {
  const sounds = (await clips()).filter(({ track, type }) => track === 'a2' && type === 'audio')
  return sounds
    .flatMap(({ inPoint = 0, duration, start }) => {
      // Where the clip begins in the talk. A sentence counts as heard if more than 0.3 s of it lie
      // inside the clip, and its times are then clamped to the clip's ends. With a clip from 11.3
      // s on, a sentence from 10 to 11.5 s is left out. Talk and film are taken to run equally
      // fast, which holds because the last call comes before P2 is sped up.
      const first = inPoint - AHEAD_S
      const own = sentences.filter(({ from, to }) => from < first + duration - 0.3 && to > first + 0.3)
      const place = (time: number) => Math.min(duration, Math.max(0, time - first)) + start
      return own.map((one) => ({ ...one, from: place(one.from), to: place(one.to) }))
    })
    .sort((a, b) => a.from - b.from)
}

const write = async () => writeDown(page, outside, await heard(), german)

const placeOf = async (id: string, part?: number) =>
  placeOnTimeline(page, (await clips()).find((clip) => clip.id === id)!, part)
const choose = async (id: string) => {
  await page.mouse.click(...(await placeOf(id)))
  // The keys pressed next act on the selection, so it has to be in place before this returns.
  await page.waitForSelector(`[data-track-type] [data-clip-id="${id}"][data-selected]`)
}
const pictures = async () =>
  (await clips()).filter(({ track }) => track === 't1').sort((a, b) => a.start - b.start)
const pieceAt = async (time: number) =>
  (await pictures()).find(({ start, duration }) => start <= time && time < start + duration)!

async function goTo(seconds: number) {
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type(String(seconds))
  await page.keyboard.press('Enter')
}
/** Cuts what is seen at a time. */
async function cutAt(time: number) {
  const { id } = await pieceAt(time)
  await choose(id)
  await goTo(time)
  await pressKeys(page, 'Control+KeyK')
  // Counts on the part after the cut getting a new id. It looks 0.1 s behind the cut to be clear
  // of rounding to frames.
  await expect.poll(async () => (await pieceAt(time + 0.1)).id).not.toBe(id)
}

test('an interview with all that belongs to it is cut, nested and copied, and its film says what it shows and writes', async () => {
  await write()
  const file = join(folder, 'Interview.en.srt')
  // Takes the time of day out of an ISO date and puts in the comma that SRT wants: 3.25 becomes
  // 00:00:03,250. This works for films shorter than a day.
  const time = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 23).replace('.', ',')
  const entries = (await heard()).map(
    ({ english, from, to }, i) => `${i + 1}\n${time(from)} --> ${time(to)}\n${english}\n`,
  )
  writeFileSync(file, entries.join('\n'))
  const chooser = (await page.$('input[aria-label=Untertiteldatei]')) as ElementHandle<HTMLInputElement>
  await chooser.uploadFile(file)
  await page.waitForSelector(`::-p-text(${entries.length} Untertitel eingefügt)`)

  // One is corrected.
  const { id: wrong } = (await german()).find(({ props }) => props!.text === sentences[5]!.german)!
  await choose(wrong)
  await click(page, 'aside textarea[aria-label=Text]')
  await pressKeys(page, 'Control+End')
  await page.keyboard.sendCharacter(' gern')
  await expect.poll(async () => (await clips()).find(({ id }) => id === wrong)?.props?.text).toMatch(/gern$/)

  // Two sentences go out of the first answer.
  const said = await heard()
  // Both cuts fall into pauses, after the third and after the fifth sentence. What lies between
  // them is sentences 3 and 4, hence two fewer are heard afterwards.
  const [from, to] = [said[2]!.to + PAUSE / 2, said[4]!.to + PAUSE / 2]
  await cutAt(from)
  await cutAt(to)
  await choose((await pieceAt((from + to) / 2)).id)
  await pressKeys(page, 'Shift+Delete')
  await expect.poll(async () => (await heard()).length).toBe(said.length - 2)

  // Another answer goes, and comes back.
  const whole = JSON.stringify((await state()).tracks)
  await choose('P3')
  await pressKeys(page, 'Shift+Delete')
  await expect.poll(async () => (await pictures()).some(({ id }) => id === 'P3')).toBe(false)
  await pressKeys(page, 'Control+KeyZ')
  await expect.poll(async () => JSON.stringify((await state()).tracks)).toBe(whole)

  // The end of one is cut off in a pause.
  const later = await heard()
  // Looked up by its text, as places in the list have moved since two sentences were deleted. It
  // is the last sentence of P1, so trimming P1 in the pause before it makes it go.
  const last = later.findIndex(({ german: text }) => text === sentences[17]!.german)
  await choose('P1')
  await goTo(later[last - 1]!.to + PAUSE / 2)
  await page.keyboard.press('w')
  await expect.poll(async () => (await heard()).length).toBeLessThan(later.length)

  // The last answer is heard once more, also where words of a message were marked before.
  const markWords = () =>
    page.evaluate(() => {
      // Selected text on the page could catch the copy command that is meant for the clip. The
      // paragraph stays in the page, and a second call adds another.
      const words = document.body.appendChild(document.createElement('p'))
      words.style.userSelect = 'text'
      words.append('Hallo')
      getSelection()!.selectAllChildren(words)
    })
  await markWords()
  await choose('P4')
  await pressKeys(page, 'Control+KeyC')
  const end = Math.max(...(await pictures()).map(({ start, duration }) => start + duration))
  await goTo(end)
  await pressKeys(page, 'Control+KeyV')
  await expect.poll(async () => (await pictures()).some(({ start }) => start > end - 1)).toBe(true)
  // Written down again so that the pasted answer gets its German subtitles too. The English ones
  // came from a file made before the copy existed.
  await write()

  // Neither do they keep the bar from copying.
  await choose('P2')
  await markWords()
  await click(page, '[title^="Kopieren"]')
  const clipboard = () => page.evaluate(() => currentProject.get()!.state().clipboard)
  await expect.poll(clipboard).toContainEqual(expect.objectContaining({ id: 'P2' }))

  // An answer is played faster.
  await pressKeys(page, 'Control+KeyR')
  await click(page, 'aside [aria-label="Geschwindigkeits-Vorlage"]')
  await page.locator('[role^=menuitem]::-p-text(2x)').click()
  await expect.poll(async () => (await pictures()).find(({ id }) => id === 'P2')?.speed?.rate).toBe(2)

  // Two answers become a scene.
  await choose('P3')
  await page.keyboard.down('Control')
  await page.mouse.click(...(await placeOf('P4')))
  await page.keyboard.up('Control')
  await pressKeys(page, 'Control+KeyM')
  await expect.poll(async () => (await pictures()).some(({ type }) => type === 'precomp')).toBe(true)

  await pressKeys(page, 'Control+KeyE')
  await page.locator('[role=dialog] ::-p-text(Untertitel als SRT-Datei)').click()
  const film = join(folder, 'Film.mp4')
  // The answer to the file dialog has to be ready before the button that opens it is clicked.
  app.chooseFiles([film])
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  await page.locator('[role=dialog] ::-p-text(Video exportiert)').setTimeout(600_000).wait()

  const languages = ['de', 'en'].map((language) =>
    readCaptions(readFileSync(join(folder, `Film.${language}.srt`), 'utf8')),
  )
  const [seen, sound, spoken] = [picturesOf(film), soundOf(film), soundOf(talk)]
  // Tells whether the film runs steadily at a rate around a frame. At rate 2 the picture 9 frames
  // on must be 18 further in the talk. Near the start or end of the film a neighbour is undefined,
  // so the answer is false.
  const goesOn = (frame: number, rate: number) =>
    [-15, 9, 15].every((by) => seen[frame + by] === seen[frame]! + by * rate)
  // Takes one frame in twelve, and just those from which the picture runs on at normal speed for 9
  // frames. That is 0.36 s, enough to cover the 0.3 s of sound compared below, and it leaves out
  // the answer at double speed.
  const moments = seen.flatMap((moment, frame) =>
    frame % 12 === 6 && seen[frame + 9] === moment + 9 ? [{ time: frame / 25, moment: moment / 25 }] : [],
  )
  const copied = (await pictures()).at(-1)!.start
  const faults: string[] = []
  const expectWritten = (time: number, said: number) => {
    // Within 0.2 s of a sentence's bounds nothing is checked, as subtitles may change a little
    // before or after the speech.
    const sentence = sentences.find(({ from, to }) => from + 0.2 < said && said < to - 0.2)
    if (!sentence) return
    for (const [i, lines] of languages.entries()) {
      const shown = lines.filter(({ start, end }) => start <= time && time < end).map(({ text }) => text)
      const wanted = [sentence.german + (sentence === sentences[5] ? ' gern' : ''), sentence.english][i]!
      const isCopy = i === 1 && time > copied
      // A subtitle may hold just the beginning of a sentence, because a cut can shorten it. None
      // at all, or two at once, is a fault.
      if (!isCopy && (shown.length !== 1 || !wanted.startsWith(shown[0]!)))
        faults.push(`${time}: „${wanted}“ is said, „${shown}“ written`)
    }
  }
  for (const [frame, moment] of seen.entries())
    if (frame % 12 === 0 && goesOn(frame, 2)) expectWritten(frame / 25, moment / 25)
  // More than four seconds of the film must run at double speed. Otherwise the loop above could
  // pass without having checked anything.
  expect(seen.filter((_, frame) => goesOn(frame, 2)).length).toBeGreaterThan(100)
  for (const { time, moment } of moments) {
    // At a J- or L-cut the answer beside it is heard.
    const offsets = new Set(
      moments.filter((one) => Math.abs(one.time - time) < 2).map((one) => one.moment - one.time),
    )
    // Each offset, moment minus film time, is a candidate for what is heard here, taken from
    // pictures less than 2 s away. The film's sound is compared with the talk at each candidate,
    // shifted by up to 320 samples either way in steps of 8.
    const alike = [...offsets].map((offset) => {
      const at = Math.round(time * RATE)
      const lags = Array.from({ length: 81 }, (_, i) => (i - 40) * 8)
      const from = Math.round((time + offset) * RATE)
      const isLoud = spoken.subarray(from, from + RATE * 0.3).some((level) => Math.abs(level) > 500)
      const like = isLoud
        ? Math.max(...lags.map((lag) => likeness(sound, at, spoken, from + lag, RATE * 0.3)))
        : 0
      return { said: time + offset, like, isLoud }
    })
    const best = alike.toSorted((a, b) => b.like - a.like)[0]!
    // Silence can't be told apart by likeness, so a moment is judged only if there is speech at
    // each candidate.
    if (!alike.every(({ isLoud }) => isLoud)) continue
    // The subtitles are held against what is heard, which at a J- or L-cut isn't what the picture
    // shows.
    if (best.like > 0.7) expectWritten(time, best.said)
    else faults.push(`${time}: picture of ${moment}, sound like it by ${best.like.toFixed(2)}`)
  }
  expect(faults).toEqual([])
}, 900_000)
