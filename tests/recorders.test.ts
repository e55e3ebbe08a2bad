/*
 * Makes recordings with many channels and a voice message, lays them on the timeline, exports the
 * film and measures which side is heard in each second. In the recordings made of voices, voice i
 * speaks only in second i, so the order in time tells the channels apart. The saved project says
 * where each clip lies in the film, so it is read before the measuring.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, click, ffmpeg, foldersIn, prepareTests, pressKeys, saveProject, testFolder } from './helpers'

const folder = testFolder('recorders')
const file = (name: string) => join(folder, name)
let app: RunningApp

/** One after another speaks for a second, each into an own microphone. */
const voices = (count: number) =>
  Array.from({ length: count }, (_, i) => [
    ...['-f', 'lavfi', '-i'],
    `aevalsrc='0.3*sin(${2000 + 500 * i}*t)*between(t,${i},${i + 1})':s=48000:d=${count}`,
  ]).flat()
/** Recorders note when they began. */
const BEGAN = ['-write_bext', '1', '-metadata', 'time_reference=48000']
/**
 * Merges the voices into one track with a channel for each. The start noted in BEGAN is 48000
 * samples, one second at this rate, and should not shift or shorten what is heard.
 */
const recorder = (name: string, count: number) =>
  ffmpeg(
    ...voices(count),
    '-filter_complex',
    `amerge=inputs=${count}`,
    '-c:a',
    'pcm_s24le',
    ...BEGAN,
    file(name),
  )

prepareTests(async () => {
  recorder('Vier.wav', 4)
  recorder('Sechs.wav', 6)
  // Gives each voice a place in 5.1, as in 0.0-FL for the first. The six voices are inputs 0 to 5,
  // which makes the picture input 6 below.
  const places = ['FL', 'FR', 'FC', 'LFE', 'BL', 'BR'].map((place, i) => `${i}.0-${place}`).join('|')
  ffmpeg(
    ...[...voices(6), '-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=6'],
    ...['-filter_complex', `join=inputs=6:channel_layout=5.1:map=${places}[a]`, '-map', '6', '-map', '[a]'],
    ...['-c:v', 'mpeg4', '-c:a', 'pcm_s24le', file('Kino.mov')],
  )
  // One second is 50 frames, as an AMR frame lasts 20 ms.
  const frames = (frame: Buffer, seconds: number) => Array<Buffer>(seconds * 50).fill(frame)
  const word = Buffer.from('048d3d26a77ba554e040f9802a', 'hex')
  // Twice a second of speech and a second of one-byte frames, four seconds in all; the expected
  // result has sound, silence, sound, silence.
  const said = [1, 2].flatMap(() => [...frames(word, 1), ...frames(Buffer.of(0x7c), 1)])
  writeFileSync(file('Nachricht.amr'), Buffer.concat([Buffer.from('#!AMR\n'), ...said]))
  app = await startApp({ ...foldersIn(folder), devPage: 'editor-window' })
})

test('each is heard in the film from its side and as long as it was recorded', async () => {
  const { page } = app
  await page.waitForSelector('text/Noch keine Medien')
  const names = ['Kino.mov', 'Vier.wav', 'Sechs.wav', 'Nachricht.amr']
  app.chooseFiles(names.map(file))
  await click(page, 'button[title="Medien importieren"]')
  // At least that many, since one medium may bring more than one clip.
  const areLaid = (count: number) =>
    page.waitForFunction((count) => document.querySelectorAll('[data-clip-id]').length >= count, {}, count)
  // The film is laid first, by itself; the loop below skips it and lays the sounds.
  await click(page, '[data-media-id] button')
  await areLaid(1)
  await click(page, `[aria-label="Art der Medien"] ${button('Audio')}`)
  for (const [i, name] of names.entries())
    if (i > 0) {
      // Takes the playhead to the end each time, so that the recordings do not sound over each
      // other.
      await page.keyboard.press('End')
      await click(page, `::-p-xpath(//*[@data-media-id][contains(., "${name}")]//button[.="Timeline"])`)
      await areLaid(i + 1)
    }
  const { tracks } = await saveProject(page, folder)
  const film = file('Film.mp4')
  await pressKeys(page, 'Control+e')
  await page.waitForSelector('[role=dialog] input:focus')
  await page.locator('[role=dialog] [role=radio]::-p-text(480p)').click()
  app.chooseFiles([film])
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  await page.waitForSelector('text/Video exportiert!')
  const clips = tracks.flatMap((track) => track.clips)
  const heard = (from: number, side: number) => {
    // Measures from 0.2 to 0.8 s of each second, which keeps clear of the changes at its edges.
    const options = ['-ss', `${from + 0.2}`, '-t', '0.6', '-i', film, '-af', `pan=mono|c0=c${side}`]
    // Copied into an array of its own, because a Buffer may lie at any offset in a larger memory
    // block, and its buffer would then bring foreign bytes along.
    const samples = new Float32Array(new Uint8Array(ffmpeg(...options, '-f', 'f32le', '-')).buffer)
    return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length) > 0.01
  }
  const sides = names.map((name) => {
    const { start, duration } = clips.find((one) => one.title === name)!
    // One pair of letters for each second of the clip, so a recording that was cut short or drawn
    // out shows as a wrong number of pairs.
    return Array.from({ length: Math.round(duration) }, (_, i) =>
      [0, 1].map((side) => (heard(start + i, side) ? 'LR'[side] : '-')).join(''),
    ).join(' ')
  })
  // In 5.1 the left places are heard left, the right ones right, and centre and LFE on both sides.
  // The recordings with four and six plain channels have each voice on both sides.
  expect(sides).toEqual(['L- -R LR LR L- -R', 'LR LR LR LR', 'LR LR LR LR LR LR', 'LR -- LR --'])
})
