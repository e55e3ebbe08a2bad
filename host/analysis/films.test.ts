/*
 * Checks the analysis engine on films whose content is known, because ffmpeg makes them from
 * formulas, drawn text, tones and one portrait. Most tests write a film, send a request through
 * the sidecar and read the record that the answer points to; a few run Python directly to watch
 * memory or the order of events. The table of films pairs each recipe with the stages to run and
 * what these must find. The later tests cover records that build on earlier ones, speech,
 * cancelling and projects that vanish. One sidecar process serves test after test, so those that
 * change its environment stop it first.
 */
import { spawnSync } from 'node:child_process'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { AnalysisAnswer, Vdm2Record } from '@/common/analysis'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { analyze, cancelWithin } from './jobs'
import { enginesFolder } from './paths'
import { ensureRuntime } from './runtime'
import { getSidecar } from './sidecar'

/**
 * Holds the films and their records, and serves as the user data folder, too.
 */
const folder = mkdtempSync(join(tmpdir(), 'zq-films-'))
const face = join(enginesFolder(), 'samples/face.jpg')

beforeAll(async () => {
  vi.stubEnv('ZRQ_USER_DATA', folder)
  vi.stubEnv('ZQ_ANALYSIS_PYTHON', '/usr/bin/python3')
  await ensureRuntime()
})
// The process has to end before the folder goes, since it may still have files open there.
afterAll(async () => {
  await getSidecar().stop()
  rmSync(folder, { recursive: true })
})

/** A still picture with many details, always the same, for as long as wanted. */
const picture = (name: string, seed: number, seconds: number, size = '1280x720') =>
  `cellauto=s=${size}:rule=${seed}:random_seed=${seed}013:r=25:full=1,trim=end_frame=1,boxblur=6,loop=-1:1,setpts=N/25/TB,trim=duration=${seconds}[${name}]`

/**
 * Halves 1280 × 720, which also smooths the pattern a little more.
 */
const small = 'scale=640:360'
/**
 * Matches a number that is at most so far from the value, so that it can stand inside the lists
 * and objects that are compared.
 */
const near = (value: number, reach = 0.1) =>
  expect.toSatisfy((found: number) => Math.abs(found - value) <= reach)
/**
 * One picture at 25 a second lasts 0.04 seconds; the rest leaves room for rounding.
 */
const frame = (value: number) => near(value, 0.041)

/**
 * Two different patterns of four seconds each. Put one after the other they give a film of eight
 * seconds with its change at 4.
 */
const scenes = [picture('a', 30, 4), picture('b', 110, 4)].join(';')
/**
 * A window of 640 × 360 that moves over a larger still picture. As x and y may contain the time t,
 * the camera's movement is known exactly.
 */
const pan = (x: string, y: string) => `${picture('p', 30, 4, '1600x900')};[p]crop=640:360:${x}:${y}`

/** The same portrait before two walls, the second time mirrored. */
const portrait = (name: string, colour: string, seconds: number, mirror = 'null') =>
  `color=${colour}:s=1280x720:r=25:d=${seconds}[w${name}];movie=${face},scale=700:700,${mirror},loop=-1:1,setpts=N/25/TB[f${name}];[w${name}][f${name}]overlay=290:20:shortest=1[${name}]`
/**
 * 2.2 and 2.8 seconds make a film of five, with the cut at 2.2. Mirroring and the other wall make
 * the second portrait differ while it stays at the same place.
 */
const portraits = `${portrait('a', '#506070', 2.2)};${portrait('b', '#a08040', 2.8, 'hflip')}`

/**
 * A row is the name of the film, its filter, the stages to run, what to pick from their results,
 * and what that must equal.
 */
type Films = [
  what: string,
  filter: string,
  stages: string[],
  found: (stages: NonNullable<Vdm2Record['stages']>) => unknown,
  expected: unknown,
][]

/**
 * The first shot begins with the film and not with a transition, so it is left out; a film without
 * a cut gives an empty list.
 */
const shotsOf = ({ shots }: NonNullable<Vdm2Record['stages']>) =>
  shots?.shots?.slice(1).map(({ start_s, transition }) => [start_s, transition])
const cameraOf = ({ flow }: NonNullable<Vdm2Record['stages']>) =>
  flow?.per_shot?.map(({ camera_motion }) => camera_motion)

/**
 * Expected times follow from the filters. A dissolve of one second from 3 has its middle at 3.5;
 * fades that end and begin at 4 meet there. Text shown until 3.39 is last seen in the picture at
 * 3.36, which lasts until 3.4. The flash covers just the pictures at 2 and 2.04, and the bars are
 * 45 pixels high because they are drawn so.
 */
const FILMS: Films = [
  ['a cut', `${scenes};[a][b]concat,${small}`, ['shots'], shotsOf, [[frame(4), 'cut']]],
  [
    'a dissolve',
    `${scenes};[a][b]xfade=duration=1:offset=3,${small}`,
    ['shots'],
    shotsOf,
    [[near(3.5), 'dissolve']],
  ],
  [
    'a dip to black',
    `${scenes};[a]fade=out:st=3.4:d=0.6[c];[b]fade=in:st=0:d=0.6[d];[c][d]concat,${small}`,
    ['shots'],
    shotsOf,
    [[near(4), 'fade']],
  ],
  [
    'a flash, which is no cut',
    `${picture('a', 30, 4)};[a]drawbox=t=fill:c=white:enable='between(t,2,2.05)',${small}`,
    ['shots'],
    shotsOf,
    [],
  ],
  [
    'somebody who passes close to the camera, which is no dissolve',
    `${picture('a', 30, 4)};color=0x404040:s=240x360:r=25:d=4,format=rgba,pad=360:360:60:0:color=black@0,gblur=sigma=16[p];[a]${small}[b];[b][p]overlay=x='-360+1000*(t-1)/2'`,
    ['shots'],
    shotsOf,
    [],
  ],
  ['a still camera', pan('300', '200'), ['shots', 'flow'], cameraOf, ['static']],
  ['a pan to the right', pan('100+80*t', '200'), ['shots', 'flow'], cameraOf, ['pan-right']],
  [
    'a slow way closer',
    `${picture('p', 30, 4, '1600x900')};[p]zoompan=z='1+0.0006*on':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2':d=1:s=640x360:fps=25`,
    ['shots', 'flow'],
    cameraOf,
    ['zoom-in'],
  ],
  ['a tilt up', pan('300', '400-60*t'), ['shots', 'flow'], cameraOf, ['tilt-up']],
  [
    'colours between black bars',
    'color=#c06020:s=640x360:r=25:d=2,drawbox=0:0:640:45:black:fill,drawbox=0:315:640:45:black:fill',
    ['color'],
    ({ color }) => [
      color?.clip?.grade,
      color?.bars?.top_px,
      color?.bars?.bottom_px,
      color?.bars?.letterboxed,
    ],
    ['warm', near(45, 1), near(45, 1), true],
  ],
  [
    'a sign that comes and goes',
    "color=#506070:s=1280x720:r=25:d=5,drawtext=font=Liberation Sans:text='Bäckerei Müller':fontsize=70:fontcolor=white:x=300:y=300:enable='between(t,1.4,3.39)'",
    ['ocr'],
    ({ ocr }) => ocr?.events?.map(({ text, start_s, end_s }) => [text, start_s, end_s]),
    [['Bäckerei Müller', frame(1.4), frame(3.4)]],
  ],
  [
    'titles on a moving picture, to the last one',
    `${picture('p', 30, 6, '1600x900')};[p]crop=1280:720:40*t:20*t,drawtext=font=Liberation Sans:text='Guten Morgen':fontsize=48:fontcolor=white:borderw=3:x=300:y=300:enable='between(t,0.6,3.39)',drawtext=font=Liberation Sans:text='Schluss':fontsize=130:fontcolor=white:x=300:y=300:enable='between(t,4,5.39)'`,
    ['ocr'],
    ({ ocr }) => ocr?.events?.map(({ text, start_s, end_s }) => [text, start_s, end_s]),
    [
      ['Guten Morgen', frame(0.6), frame(3.4)],
      ['Schluss', frame(4), frame(5.4)],
    ],
  ],
  [
    'a face that comes and goes',
    `color=#506070:s=1280x720:r=25:d=5[c];movie=${face},scale=500:500,loop=-1:1,setpts=N/25/TB[f];[c][f]overlay=300:100:enable='between(t,1.4,3.39)':shortest=1`,
    ['faces'],
    ({ faces }) =>
      (faces as { faces: { first_s: number; last_s: number }[] }).faces.map(({ first_s, last_s }) => [
        first_s,
        last_s,
      ]),
    [[frame(1.4), frame(3.4)]],
  ],
  [
    'two people at one place before and behind a cut',
    `${portraits};[a][b]concat`,
    ['shots', 'faces', 'track', 'pose', 'segment'],
    ({ faces, track, pose, segment }) => ({
      faces: (faces as { faces: { shots: number[]; last_s: number }[] }).faces.map((one) => [
        one.shots,
        one.last_s,
      ]),
      tracks: track?.tracks?.map((one) => [one.label, one.first_s, one.last_s]),
      people: pose?.people?.map(({ orientation, shots, bbox_norm: box = [] }) => [
        orientation,
        shots,
        (box[0]! + box[2]!) / 2,
      ]),
      masks: segment?.masks?.map(({ shot, path }) => [shot, existsSync(path!)]),
    }),
    {
      faces: [
        [[1], frame(2.2)],
        [[2], frame(5)],
      ],
      tracks: [
        ['person', 0, frame(2.2)],
        ['person', near(2.25), frame(5)],
      ],
      people: [
        ['front', [1], near(0.5)],
        ['front', [2], near(0.5)],
      ],
      masks: [
        [1, true],
        [2, true],
      ],
    },
  ],
]

/**
 * Makes the film and runs the named stages on it. The name serves as file name, output folder and
 * id of the request, so it has to differ from test to test.
 */
async function analyse(name: string, options: string[], stages: string[]) {
  const source = join(folder, `${name}.mkv`)
  ffmpeg(...options, source)
  const request = { source, outDir: join(folder, name), only: stages }
  const { jsonPath, warnings } = await getSidecar().request<AnalysisAnswer>(name, 'analyze', request)
  // A stage that fails only leaves a warning and no result, so this tells a failure from a film in
  // which nothing was found.
  expect(warnings).toEqual([])
  return (JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record).stages!
}

test.each(FILMS)(
  '%s is found where it is',
  async (name, filter, stages, found, expected) => {
    // Fast to encode yet with little loss, so that the measurements see the film and not the
    // traces of its compression.
    const output = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '16']
    expect(found(await analyse(name, ['-filter_complex', filter, ...output], stages))).toEqual(expected)
  },
  300_000,
)

// Phones store such films lying on their side with a note to turn them. Sizes in the record have
// to be those of the turned picture, for the film and for its shots.
test('a film that was taken with the camera upright is as high as it is seen', async () => {
  const [stored, source] = ['stored', 'upright'].map((name) => join(folder, `${name}.mp4`)) as [
    string,
    string,
  ]
  const streams = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:d=1']
  ffmpeg(...streams, '-pix_fmt', 'yuv420p', stored)
  // The pictures are copied as they are, 640 × 360; only the note to turn them by 90 degrees is
  // added.
  const turned = ['-c', 'copy', '-metadata:s:v', 'rotate=90']
  ffmpeg('-i', stored, ...turned, source)
  const request = { source, outDir: join(folder, 'upright'), only: ['shots', 'scene'] }
  const { jsonPath } = await getSidecar().request<AnalysisAnswer>('upright', 'analyze', request)
  const { media, stages } = JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record
  expect(media!.video).toMatchObject({ width: 360, height: 640 })
  expect(stages!.scene!.per_shot).toMatchObject([{ frame_w: 360, frame_h: 640 }])
  // Before, such films were looked at as if they lay on their side.
  for (const [recordVersion, reused] of [
    [2, ['shots', 'scene']],
    [1, []],
  ] as const) {
    const record = JSON.parse(readFileSync(jsonPath, 'utf8'))
    const baseRecord = join(folder, `upright-${recordVersion}.json`)
    // The same record is written with the version changed. With 2 both stages are taken over; with
    // 1 nothing is, although the results inside are equal.
    writeFileSync(baseRecord, JSON.stringify({ ...record, recordVersion }))
    const again = { ...request, outDir: join(folder, `again-${recordVersion}`), baseRecord }
    const answer = await getSidecar().request<AnalysisAnswer>('again', 'analyze', again)
    expect(JSON.parse(readFileSync(answer.jsonPath, 'utf8')).run.reusedStages).toEqual(reused)
  }
}, 300_000)

// Calls two stages directly with made-up pictures, since a film of this length would take too long
// to make. The noisy picture has its strongest channel last, which must come out as warm, and the
// shot must stay a single one.
test('hours of a concert in one shot keep their colours, and need little room', () => {
  // The lists hold one and the same picture again and again, so they need hardly any room
  // themselves. 150000 copies of its 27 × 48 values as 64-bit numbers would take about 1.5 GB,
  // which is above the limit of 1. Linux gives the peak in kilobytes, so dividing by a million
  // makes it gigabytes.
  const program = `
import resource, sys, types
import numpy as np
sys.dont_write_bytecode = True
sys.path.insert(0, ${JSON.stringify(enginesFolder())})
from vdm2_engine.stages import color, shots
stage = np.random.default_rng(1).integers(-20, 20, (27, 48, 1)) + np.array([80, 95, 107])
films = shots.Shots(types.SimpleNamespace(fps=50))
films.small = [stage[:, :, 1].astype(np.uint8)] * 150000
films.times = films.edges = films.colours = films.hues = [0.0] * 150000
found = len(films.finish(None)["shots"])
grade = color.measure([stage.astype(np.uint8)] * 18000)["grade"]
room = resource.getrusage(resource.RUSAGE_SELF).ru_maxrss / 1e6
print(found, grade, "little" if room < 1 else f"{room} GB", file=sys.__stderr__)
`
  const { stderr } = spawnSync('/usr/bin/python3', ['-c', program], { encoding: 'utf8' })
  // Compares all of the error output, so a warning from a library or a traceback fails the test as
  // well.
  expect(stderr).toBe('1 warm little\n')
})

// A caller that hears nothing for long can't tell slow work from a process that hangs, so signs
// have to come between the passes over the film, not just at the end.
test('an analysis gives signs of life while it reads a large file, and while it looks when each face comes', () => {
  const source = join(folder, 'guest.mkv')
  const guest = `color=#506070:s=1280x720:r=25:d=5[c];movie=${face},scale=500:500,loop=-1:1,setpts=N/25/TB[f]`
  ffmpeg('-filter_complex', `${guest};[c][f]overlay=300:100:enable='between(t,1.4,3.39)':shortest=1`, source)
  // Wraps the function that reads pictures, to write down each look at the film, and the progress
  // callback, to write down each sign. Repeated entries in a row are printed as one, which leaves
  // the order in which looks and signs take turns.
  const program = `
import sys, threading
sys.dont_write_bytecode = True
sys.path.insert(0, ${JSON.stringify(enginesFolder())})
from vdm2_engine import context, decode, run
context.TELL_S, told, frames = -1, [], decode.frames
def watched(*asked, **more):
    told.append("look")
    return frames(*asked, **more)
decode.frames = watched
params = {"source": ${JSON.stringify(source)}, "outDir": ${JSON.stringify(folder)}, "only": ["faces"]}
run.analyze(params, threading.Event(), lambda **_: told.append("sign"))
print(*(one for one, before in zip(told, ["", *told]) if one != before), file=sys.__stderr__)
`
  const { stderr } = spawnSync('/usr/bin/python3', ['-c', program], { encoding: 'utf8' })
  // Four looks, with a sign before each and one after the last. The pattern has to fill a line of
  // its own, but other messages may stand around it.
  expect(stderr).toMatch(/^(sign look ){4}sign$/m)
})

test('what is written in some stretches of a film is no longer there than they last', async () => {
  const source = join(folder, 'stretches.webm')
  const sign =
    "color=#506070:s=640x360:r=25:d=12,drawtext=font=Liberation Sans:text='Bäckerei':fontsize=60:fontcolor=white:x=100:y=100"
  // As browsers record it: the file doesn't tell how long it is.
  // Threads of this encoder wait for each other with all their might.
  const coder = ['-c:v', 'libvpx', '-threads', '1', '-deadline', 'realtime', '-cpu-used', '8']
  ffmpeg('-f', 'lavfi', '-i', sign, ...coder, '-live', '1', source)
  // The sign is there for all twelve seconds, but only these four are read. The events have to end
  // with the stretches and must not be joined over the six seconds that nobody looked at.
  const stretches = [
    [0, 2],
    [8, 10],
  ]
  const request = { source, outDir: join(folder, 'stretches'), only: ['ocr'], ranges: { ocr: stretches } }
  const { jsonPath } = await getSidecar().request<AnalysisAnswer>('stretches', 'analyze', request)
  const { media, stages } = JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record
  // The length has to come from the content, as the file itself doesn't tell it.
  expect(media!.duration_s).toEqual(near(12))
  expect(stages!.ocr!.events!.map(({ start_s, end_s }) => [start_s, end_s])).toEqual(stretches)
}, 300_000)

test('a film whose pictures and sound are destroyed is not taken for an empty one', async () => {
  const source = join(folder, 'broken.mp4')
  const streams = ['-f', 'lavfi', '-i', 'testsrc2=d=2', '-f', 'lavfi', '-i', 'sine=d=2']
  ffmpeg(...streams, '-pix_fmt', 'yuv420p', source)
  const bytes = readFileSync(source)
  // Overwrites the pictures and the sound but keeps the structure of the file. Adding 4 steps over
  // the name "mdat", and taking 4 away spares the size that stands before the name "moov". The
  // file can still be opened, and only decoding fails.
  bytes.fill(65, bytes.indexOf('mdat') + 4, bytes.indexOf('moov') - 4)
  writeFileSync(source, bytes)
  const request = { source, outDir: join(folder, 'broken'), only: ['shots', 'music'] }
  const { jsonPath, warnings } = await getSidecar().request<AnalysisAnswer>('broken', 'analyze', request)
  // Both stages have to say that the media can't be read. Without the warnings the record would
  // look like that of a film with no shots and no sound.
  expect(warnings.map(({ stage, code }) => [stage, code])).toEqual([
    ['music', 'EMEDIA'],
    ['shots', 'EMEDIA'],
  ])
  const { run } = JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record
  // What the container tells is still known, so the probe counts as done.
  expect(run?.stagesCompleted).toEqual(['probe'])
}, 300_000)

test('a second analysis adds to the first, and measures nothing again', async () => {
  const source = join(folder, 'twice.mp4')
  const film = `${scenes};[a][b]concat,${small}`
  ffmpeg('-filter_complex', film, '-preset', 'ultrafast', source)
  // Unlike the function of the same name above, this one makes no film and returns the whole
  // record with its path, so that a later analysis can build on it.
  const analyse = async (name: string, params: object, signal?: AbortSignal) => {
    const request = { source, outDir: join(folder, name), ...params }
    const { jsonPath } = await getSidecar().request<AnalysisAnswer>(name, 'analyze', request, { signal })
    return { jsonPath, ...(JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record) }
  }
  const first = await analyse('first', { only: ['shots', 'color'] })
  const second = await analyse('second', { only: ['scene', 'color'], baseRecord: first.jsonPath })
  // The shots were not asked for, so they are not planned; they come from the first record all the
  // same, because the scene stage works on them.
  expect(second.run).toMatchObject({ stagesPlanned: ['probe', 'color', 'scene'] })
  expect(second.run!.reusedStages!.toSorted()).toEqual(['color', 'shots'])
  expect(second.stages!.shots).toEqual(first.stages!.shots)
  // The shots are known, so each of them is looked at.
  expect(second.stages!.scene!.per_shot).toHaveLength(2)
  // The film is cut at 4 and ends at 8, so the stretch from 5 to 6 lies in the second shot.
  const inShot = await analyse('part', { only: ['scene'], ranges: [[5, 6]], baseRecord: first.jsonPath })
  expect(inShot.stages!.scene!.per_shot!.map(({ shot }) => shot)).toEqual([2])
  // Stopped before it knows the film again, it has lost nothing.
  const stop = new AbortController()
  // A copy under another name: the engine can't go by the path and has to find out that it is the
  // same film.
  const moved = { source: join(folder, 'moved.mp4'), only: ['shots'], baseRecord: first.jsonPath }
  copyFileSync(source, moved.source)
  // Without a delay the timer fires after the request was started but very early in its work,
  // before anything was measured.
  setTimeout(() => stop.abort())
  const stopped = await analyse('stopped', moved, stop.signal)
  // The record of the stopped run must still hold what it was given, or a cancel would cost the
  // user earlier results.
  expect(stopped.stages).toEqual(first.stages)
  // Times in this record are counted from 7 seconds. The next analysis has no such offset, so it
  // can't take them over and must find its shots at 0 and 4 again.
  const shifted = await analyse('shifted', { only: ['shots'], timeOffset_s: 7 })
  const third = await analyse('third', { only: ['shots'], baseRecord: shifted.jsonPath })
  expect(third.run!.reusedStages).toEqual([])
  expect(third.stages!.shots!.shots!.map(({ start_s }) => start_s)).toEqual([0, 4])
}, 300_000)

// Goes through four analyses of one film, each building on the record before: the whole film, two
// rounds of closer looks, and the whole again. What was known must neither be lost nor doubled or
// cut into pieces by the closer looks.
test('closer looks at some stretches add to what is known of the whole film', async () => {
  const source = join(folder, 'looks.mp4')
  // The filter's "between" includes its end. Without taking off 0.01, a sign until 3 would also
  // stand in the picture at 3 and last until 3.04.
  const sign = (text: string, from: number, to: number) =>
    `drawtext=font=Liberation Sans:text='${text}':fontsize=50:fontcolor=white:box=1:boxcolor=black:boxborderw=20:x=40:y=40:enable='between(t,${from},${to - 0.01})'`
  // Two walls of six seconds, so the film is cut at 6. The person stands before both until 8, and
  // so has to be found on either side of the cut.
  const walls = `${picture('a', 30, 6)};${picture('b', 110, 6)};[a][b]concat,${small}[w]`
  const person = `movie=${face},scale=250:250,loop=-1:1,setpts=N/25/TB,trim=duration=12[f]`
  const signs = [sign('Rathaus', 1, 3), sign('Markt', 4, 5), sign('Bahnhof', 7, 10)].join()
  const film = `${walls};${person};[w][f]overlay=300:100:enable='lt(t,8)',${signs}`
  ffmpeg('-filter_complex', film, '-preset', 'ultrafast', source)

  const closer = ['ocr', 'faces', 'detect', 'track', 'pose', 'segment', 'quality']
  // Carried from one look to the next. The first has none and therefore measures everything.
  let baseRecord: string | undefined
  // Parameters of a call come last and so win over the usual ones. A warning fails the test at
  // once, as a missing stage would otherwise show up only in the comparisons.
  const look = async (params: object) => {
    const only = ['shots', 'scene', ...closer]
    const request = { source, outDir: join(folder, 'looks'), only, baseRecord, ...params }
    const { jsonPath, warnings } = await getSidecar().request<AnalysisAnswer>('looks', 'analyze', request)
    expect(warnings).toEqual([])
    baseRecord = jsonPath
    return JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record
  }
  // Reduces a record to what a viewer could tell: texts, faces and tracks with their times, the
  // kinds of things, how many people, and for which shots a mask lies on the disk. Two records can
  // so be compared without their ids and measured details.
  const found = ({ stages }: Vdm2Record) => {
    const { ocr, faces, detect, track, pose, segment } = stages as typeof stages & {
      faces: { faces: { first_s: number; last_s: number }[] }
    }
    return {
      texts: ocr!.events!.map(({ text, start_s, end_s }) => [text, start_s, end_s]),
      faces: faces.faces.map(({ first_s, last_s }) => [first_s, last_s]),
      kinds: detect!.class_census!.map((kind) => (kind as { label: string }).label),
      tracks: track!.tracks!.map(({ label, first_s, last_s }) => [label, first_s, last_s]),
      people: pose!.people!.length,
      masks: segment!.masks!.map(({ shot, path }) => [shot, existsSync(path!)]),
    }
  }
  const described = ({ stages }: Vdm2Record) => stages!.scene!.per_shot!.map(({ shot }) => shot)

  const first = await look({ sceneEvery: 2 })
  expect(found(first).texts).toEqual([
    ['Rathaus', frame(1), frame(3)],
    ['Markt', frame(4), frame(5)],
    ['Bahnhof', frame(7), frame(10)],
  ])
  // With every second shot described, of two shots the first gets a description and the other is
  // still open.
  expect(described(first)).toEqual([1])
  // Five looks a second for each of the closer stages.
  const sampleEvery_s = Object.fromEntries(closer.map((stage) => [stage, 0.2]))
  // The second begins with a cut, before which somebody is seen at the same place.
  const stretches = [
    [0, 2],
    [6, 6.8],
  ]
  await look({ ranges: stretches, sceneEvery: 2, sampleEvery_s })
  const ranges = [
    [7, 8.2],
    [8.8, 9.4],
  ]
  // The first stretch contains the moment at 8 when the person leaves. The second lies in the
  // middle of "Bahnhof", which stands from 7 to 10 and must stay one event.
  const third = await look({ ranges, sceneEvery: 2, sampleEvery_s })
  expect(found(third)).toEqual(found(first))
  // Asked for the whole film again without a closer look, the stages are taken over. Only the
  // second shot still lacks its description and gets it now.
  const fourth = await look({})
  expect(fourth.run!.reusedStages).toEqual(expect.arrayContaining(closer))
  expect(described(fourth)).toEqual([1, 2])
}, 300_000)

test('what was read in larger pictures stays when the film itself is looked at more closely', async () => {
  const source = join(folder, 'sharp.mp4')
  const sign = (text: string, place: string, from: number, to: number) =>
    `drawtext=font=Liberation Sans:text='${text}':fontsize=50:fontcolor=white:${place}:enable='between(t,${from},${to - 0.01})'`
  // "Markt" stands for just 0.4 seconds, between 3.2 and 3.6, so its times need looks that lie
  // close together.
  const signs = [sign('Bahnhof', 'x=40:y=40', 1, 5), sign('Markt', 'x=300:y=250', 3.2, 3.6)]
  const film = ['color=#506070:s=640x360:r=25:d=6', ...signs].join()
  ffmpeg('-f', 'lavfi', '-i', film, '-preset', 'ultrafast', source)
  const look = async (params: object) => {
    const request = { source, outDir: join(folder, 'sharp'), only: ['ocr'], ...params }
    const { jsonPath } = await getSidecar().request<AnalysisAnswer>('sharp', 'analyze', request)
    return { jsonPath, record: JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record }
  }
  // An ordinary first look gives a record of the right form, which is then changed by hand to hold
  // a result from larger pictures.
  const { jsonPath: baseRecord, record } = await look({})
  const ocr = record.stages!.ocr!
  // The film never shows "Süd". If the word is still there at the end, it was kept from the record
  // and not read again. "Markt" is not in the changed list, so it can only come from the closer
  // look.
  ocr.events = [{ ...ocr.events![0], text: 'Bahnhof Süd', confidence: 1 }]
  // A look at one picture a second in twice the film's width of 640. It has to stay in the
  // record's list of looks, which says how well each stretch is known.
  const sharp = { ranges: [[2, 6]] as [number, number][], every_s: 1, width: 1280 }
  record.run!.stageCoverage!.ocr!.looks!.push(sharp)
  writeFileSync(baseRecord, JSON.stringify(record))
  // Reads the film at its own size but five times a second: better in time than the look above,
  // worse in sharpness. Each has to give what it is better at.
  const closer = (await look({ baseRecord, sampleEvery_s: { ocr: 0.2 } })).record
  expect(closer.stages!.ocr!.events!.map(({ text, start_s, end_s }) => [text, start_s, end_s])).toEqual([
    ['Bahnhof Süd', frame(1), frame(5)],
    ['Markt', frame(3.2), frame(3.6)],
  ])
  expect(closer.run!.stageCoverage!.ocr!.looks).toContainEqual(sharp)
}, 300_000)

test('a metronome has its tempo and every beat, and silence is heard', async () => {
  // A short tone every 0.6 seconds, which makes 100 a minute, let through only from 1.7 to 10.7.
  // The first is heard at 1.8 and the last at 10.2, so there are 15.
  const clicks = "aevalsrc='sin(6283*t)*lt(mod(t,0.6),0.02)*between(t,1.7,10.7)':s=44100:d=13"
  const { music } = await analyse('metronome', ['-f', 'lavfi', '-i', clicks], ['music'])
  expect(music?.tempo_bpm).toBeCloseTo(100, 0)
  expect(music?.beats).toEqual(Array.from({ length: 15 }, (_, beat) => near(1.8 + beat * 0.6)))
  // The last click lasts 0.02 seconds, so silence begins at 10.22 and goes on to the end at 13.
  expect(music?.sections?.at(-1)).toEqual({ start_s: near(10.22), end_s: near(13), label: 'silence' })
})

// Bass and snare each return only after two beats. Whoever follows one of them alone finds 66
// instead of 132, or 85 instead of 170.
test.each([132, 170])(
  'a song of %i beats a minute in which bass and snare take turns is not taken for one of half its pace',
  async (tempo) => {
    // Seconds since the last stroke of an instrument. Used in a falling exponential, it makes each
    // stroke loud at first and quickly silent. With one beat added, the snare falls halfway
    // between two strokes of the bass.
    const each = (after: number, every: number) => `mod(t+${after},${every})`
    const beat = 60 / tempo
    const bass = `0.8*sin(380*t)*exp(-20*${each(0, 2 * beat)})`
    const snare = `0.6*(random(0)-0.5)*exp(-18*${each(beat, 2 * beat)})`
    const hat = `0.1*(random(1)-0.5)*exp(-60*${each(0, beat / 2)})`
    const song = `aevalsrc='${bass}+${snare}+${hat}':s=44100:d=13`
    const { music } = await analyse(`song-${tempo}`, ['-f', 'lavfi', '-i', song], ['music'])
    // Allows less than half a beat a minute of difference, so neither half nor double the pace can
    // pass.
    expect(music?.tempo_bpm).toBeCloseTo(tempo, 0)
  },
)

test('without Tesseract the application reads by itself, and speech is heard where its package is', async () => {
  // A running process keeps the environment it was started with. It has to end so that the next
  // request starts one that sees the variables set below.
  await getSidecar().stop()
  vi.stubEnv('VDM2_TESSERACT', '/nowhere/tesseract')
  vi.stubEnv('PYTHONPATH', resolve('platform/standins/speech'))
  const source = join(folder, 'spoken.mkv')
  const sign =
    "color=#506070:s=1280x720:r=25:d=4,drawtext=font=Liberation Sans:text='Bäckerei Müller':fontsize=70:fontcolor=white:x=300:y=300"
  // Tones take the place of a voice: one second from 0.5 and half a second from 2.5, with a pause
  // of one second between them.
  const voice = "aevalsrc='0.5*sin(2000*t)*(between(t,0.5,1.5)+between(t,2.5,3))':s=44100:d=4"
  ffmpeg('-f', 'lavfi', '-i', sign, '-f', 'lavfi', '-i', voice, source)
  // All times in the record are moved by 10 seconds, so the tone at 0.5 is expected at 10.5.
  const request = { source, outDir: join(folder, 'spoken'), only: ['ocr', 'asr'], timeOffset_s: 10 }
  const { jsonPath, warnings } = await getSidecar().request<AnalysisAnswer>('spoken', 'analyze', request)
  expect(warnings).toEqual([])
  const { ocr, asr } = (JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record).stages!
  expect(ocr?.unique_text).toEqual(['Bäckerei Müller'])
  expect(asr?.segments).toEqual([
    { start: near(10.5), end: near(11.5), text: 'Guten Tag.' },
    { start: near(12.5), end: near(13), text: 'Guten Tag.' },
  ])
  // Two segments of two words in 1.5 seconds of speech make 160 words a minute; the pause doesn't
  // count.
  expect(asr).toMatchObject({ language: 'de', word_count: 4, speaking_s: near(1.5, 0.2), wpm: near(160, 20) })
  expect(asr?.silence_gaps).toEqual([{ start_s: near(11.5), end_s: near(12.5) }])

  // In another language it is heard anew, where that is asked for; the rest stays.
  const listen = async (params: object) => {
    const asked = { source, outDir: join(folder, 'spoken'), only: ['asr'], ...params }
    const answer = await getSidecar().request<AnalysisAnswer>('listen', 'analyze', asked)
    const { stages, run } = JSON.parse(readFileSync(answer.jsonPath, 'utf8')) as Vdm2Record
    return { baseRecord: answer.jsonPath, asr: stages!.asr!, reused: run!.reusedStages }
  }
  // Starts without the offset, because the record above counts its times from 10 seconds and this
  // one from 0.
  const { baseRecord } = await listen({})
  // The same language for the same film: nothing has to be heard again.
  expect((await listen({ baseRecord })).reused).toEqual(['asr'])
  // Only a stretch is asked for, but words in two languages can't stand in one record. So the
  // whole film is heard again, and the segment at 0.5 outside the stretch is there as well.
  const english = await listen({ baseRecord, language: 'en', ranges: [[2, 4]] })
  expect(english.reused).toEqual([])
  expect(english.asr).toMatchObject({ language: 'en', word_count: 4 })
  expect(english.asr.segments!.map(({ start }) => start)).toEqual([near(0.5), near(2.5)])

  // Where nobody has listened it may be as loud as anywhere.
  const inParts = await listen({
    ranges: [
      [0, 1.7],
      [2.3, 4],
    ],
  })
  // The pause from 1.5 to 2.5 contains 1.7 to 2.3, which nobody has heard, so it must not be
  // called silent.
  expect(inParts.asr.silence_gaps).toEqual([])
  // Listening to the rest closes the hole, and now the pause is known from end to end.
  const whole = await listen({ baseRecord: inParts.baseRecord })
  expect(whole.asr.silence_gaps).toEqual([{ start_s: near(1.5), end_s: near(2.5) }])
}, 300_000)

test('a cancel is heard while the speech model loads', async () => {
  await getSidecar().stop()
  // Uses the speech package that lies in the project, so no real model has to be loaded.
  vi.stubEnv('PYTHONPATH', resolve('platform/standins/speech'))
  vi.stubEnv('VDM2_SPEECH_MODEL', 'endless')
  const source = join(folder, 'cancelled.wav')
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', source)
  const stop = new AbortController()
  // Cancels at the very moment the log tells that the model is loading, which is the state under
  // test. A timer could hit too early or too late.
  getSidecar().on('log', (text: string) => text.includes('loading endless') && stop.abort())
  const request = { source, outDir: join(folder, 'cancelled'), only: ['music', 'asr'] }
  const options = { signal: stop.signal }
  const answer = await getSidecar().request<AnalysisAnswer>('cancelled', 'analyze', request, options)
  // The request is answered and not rejected: a cancelled analysis still hands over a record, and
  // the music that was done before the speech is in it.
  expect(answer.cancelled).toBe(true)
  const { run } = JSON.parse(readFileSync(answer.jsonPath, 'utf8')) as Vdm2Record
  expect(run!.stagesCompleted).toContain('music')
}, 300_000)

test('who speaks into the second microphone of a camera is heard by its analysis, too', async () => {
  const projectPath = mkdtempSync(join(tmpdir(), 'zq-camera-'))
  onTestFinished(() => rmSync(projectPath, { recursive: true }))
  const source = join(projectPath, 'camera.mxf')
  // A sound source of eight seconds that is silent except for a tone of two seconds from the given
  // moment.
  const voice = (from: number) => [
    '-f',
    'lavfi',
    '-i',
    `aevalsrc='0.4*sin(2000*t)*between(t,${from},${from + 2})':s=48000:d=8`,
  ]
  // Keeps the two sounds as streams of their own beside the picture, as a camera does with two
  // microphones, and doesn't mix them.
  const streams = ['-map', '0', '-map', '1', '-map', '2', '-c:v', 'mpeg2video', '-c:a', 'pcm_s16le']
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=8']
  // The first stream sounds from 0 to 2 and the second from 4 to 6, so each can be told by its
  // time.
  ffmpeg(...picture, ...voice(0), ...voice(4), ...streams, source)
  const request = { source, projectPath, mediaId: 'camera', only: ['music'] }
  // Goes through the jobs and not straight to the sidecar, with a sender that ignores what it is
  // told.
  const { jsonPath } = await analyze({ notifyKey() {} } as never, 'camera', request)
  const { stages, run } = JSON.parse(readFileSync(jsonPath, 'utf8')) as Vdm2Record
  expect(run!.warnings).toEqual([])
  expect(stages!.music!.lufs).toBeLessThan(0)
  // The sound at 4 exists in the second stream alone. If only the first were heard, silence would
  // go on from 2 to the end.
  expect(stages!.music!.sections!.map(({ start_s, label }) => [label, start_s])).toEqual([
    ['sound', 0],
    ['silence', near(2)],
    ['sound', near(4)],
    ['silence', near(6)],
  ])
}, 300_000)

// Moves the project away in the middle of an analysis, as happens when somebody deletes it, and
// checks that the engine doesn't bring the old folder back by writing its record there.
test('an analysis ends with its project, and leaves no folder where that was', async () => {
  await getSidecar().stop()
  const root = mkdtempSync(join(tmpdir(), 'zq-left-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const [projectPath, trashed] = [join(root, 'Film'), join(root, 'trashed')]
  mkdirSync(projectPath)
  const source = join(projectPath, 'a.wav')
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', source)
  // Waits until the speech model loads, so the analysis is surely under way and has made its
  // folder. The second condition keeps another such message from moving a folder that is already
  // gone.
  getSidecar().on('log', (text: string) => {
    if (!text.includes('loading endless') || !existsSync(projectPath)) return
    // Cancels first and moves then, so the engine notices the cancel when the place for its record
    // is already missing. The root is given, not the project: the cancel covers what lies below
    // it.
    cancelWithin(root)
    renameSync(projectPath, trashed)
  })
  const request = { source, projectPath, mediaId: 'film', only: ['music', 'asr'] }
  const analysis = analyze({ notifyKey() {} } as never, 'left', request)
  // Here the cancel can't end with a record as it does elsewhere, since there is no place left to
  // write it.
  await expect(analysis).rejects.toThrow('No such file')
  // What was begun moved along with the project, which shows that the folder had been made before.
  expect(existsSync(join(trashed, 'analysis/film'))).toBe(true)
  expect(existsSync(projectPath)).toBe(false)
}, 300_000)
