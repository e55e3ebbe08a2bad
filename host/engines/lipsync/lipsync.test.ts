/*
 * Takes lip sync through its whole course against a fresh user folder: refused without engine
 * files, then set up, then used on a generated clip and tone. The order matters, because the
 * environment variables set in one step stay for the next and the second test starts from a folder
 * with no models.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { runFfprobe } from '@/host/media'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { installLipSync, probeLipSync, stopLipSync, syncLips } from '.'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-lipsync-'))
beforeAll(() => {
  // Setting it after the imports is enough, as the lip-sync folders are worked out at each call.
  vi.stubEnv('ZRQ_USER_DATA', folder)
})
afterAll(async () => {
  // The engine is stopped first, so that it no longer uses the folder when that is deleted.
  await stopLipSync()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test('models that could run code are never loaded without a digest', async () => {
  expect(await probeLipSync()).toMatchObject({
    ready: false,
    reason: 'Engine-Dateien fehlen',
    installable: false,
  })
  // The digests are checked before any package is installed, so this refusal comes without a
  // download.
  await expect(installLipSync(() => {})).rejects.toMatchObject({ code: 'ECHECKSUM' })
})

test('a mouth is set up and follows a voice that the page holds in memory', async () => {
  // Resolved against the working directory, so the tests must run from the project root.
  vi.stubEnv('ZQ_LIPSYNC_ENGINE_DIR', resolve('platform/standins/lipsync'))
  expect(await probeLipSync()).toMatchObject({
    ready: false,
    reason: 'noch nicht eingerichtet',
    installable: true,
  })
  // With an interpreter of one's own the packages count as ready, and `installLipSync` skips that
  // part.
  vi.stubEnv('ZQ_LIPSYNC_PYTHON', '/usr/bin/python3')
  expect(await probeLipSync()).toMatchObject({ ok: true, ready: false, reason: 'Modelldateien fehlen' })
  const phases: unknown[] = []
  await installLipSync(({ phase }) => phases.push(phase))
  // The first `weights` is told by the installer, the second comes from the engine's progress.
  expect(phases).toEqual(['pip', 'weights', 'weights', 'done'])
  expect(await probeLipSync()).toMatchObject({ ok: true, ready: true, reason: null, device: 'cpu' })

  const [film, voice] = [join(folder, 'film.mp4'), join(folder, 'voice.mp3')]
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=d=1:r=25:s=160x90', film)
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', voice)
  await expect(syncLips({ videoData: readFileSync(film) })).rejects.toMatchObject({ code: 'EPARAM' })
  await expect(syncLips({ videoPath: '/etc/passwd', audioPath: voice })).rejects.toMatchObject({
    code: 'EPARAM',
  })
  const jobs = new Set<unknown>()
  const audio = { audioData: readFileSync(voice), audioExt: '.mp3' }
  const { path } = await syncLips({ videoData: readFileSync(film), ...audio }, ({ jobId }) => jobs.add(jobId))
  expect(jobs.size).toBe(1)
  const { streams } = await runFfprobe<{ streams: object[] }>([
    '-show_entries',
    'stream=codec_type',
    String(path),
  ])
  expect(streams).toEqual([{ codec_type: 'video' }, { codec_type: 'audio' }])
  // The two input files are removed without being waited for, hence the polling; the one file left
  // is the new clip.
  await expect.poll(() => readdirSync(join(folder, 'lipsync/out')), { timeout: 60_000 }).toHaveLength(1)
})
