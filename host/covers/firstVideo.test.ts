/*
 * Writes a small project folder for each case and checks which video `findFirstVideo` picks from
 * it. The cases follow the order of its searches: asset index, timeline, older draft, folder scan.
 * In the first three, `a.mp4` lies in the project folder as a decoy, so if the intended search
 * misses, the folder scan returns the wrong file and the case fails.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findFirstVideo } from './firstVideo'

let project: string
beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  project = await mkdtemp(join(tmpdir(), 'zq-cover-'))
})
afterEach(() => rm(project, { recursive: true }))

const asset = (uuid: string, path: string) => ({
  uuid,
  type: 'video',
  storage: 'external',
  original_path: path,
})
const timeline = (...media: object[]) => ({
  'project.json': { project_id: 'p', active_timeline: 'timeline.json' },
  'timeline.json': { media },
})

test.each<[string, Record<string, unknown>, string | null]>([
  [
    'the first registered video that is there',
    {
      'assets/index.json': { assets: { a: asset('a', 'gs://bucket/x.mp4'), b: asset('b', '{here}/b.mp4') } },
      'a.mp4': 0,
      'b.mp4': 0,
    },
    'b.mp4',
  ],
  [
    'the first video that the timeline names by path',
    {
      ...timeline({ path: 'local-media://x.mp4' }, { path: 'ton.wav' }, { url: 'z.mov' }),
      'a.mp4': 0,
      'z.mov': 0,
    },
    'z.mov',
  ],
  [
    'the first video in an older draft',
    {
      draft_content: { tracks: ['a.mp4', { clips: [{ src: 'x.png' }, { file_path: 'z.mkv' }] }] },
      'a.mp4': 0,
      'z.mkv': 0,
    },
    'z.mkv',
  ],
  ['a proxy', { 'assets/proxies/p.mp4': 0, 'cache/thumbnails/x.mp4': 0 }, 'assets/proxies/p.mp4'],
  ['nothing that lies too deep', { 'assets/media/video/v.mp4': 0 }, null],
])('the cover shows %s', async (_, files, expected) => {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(project, name)), { recursive: true })
    // The temporary folder is known only at run time, so `{here}` is filled in after serialising.
    await writeFile(join(project, name), JSON.stringify(content).replaceAll('{here}', project))
  }
  expect(await findFirstVideo(project)).toBe(expected && join(project, expected))
})
