import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, importFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('hdr-footage')
const source = join(folder, 'Sonne.mp4')
let app: RunningApp

prepareTests(async () => {
  const picture =
    "geq=lum='if(lt(X/W,0.5),720,350)':cb='if(lt(X/W,0.5),512,400)':cr='if(lt(X/W,0.5),512,640)'"
  const light = 'log-level=error:repeat-headers=1:hdr10=1:max-cll=777,222'
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=black:s=1280x720:r=30:d=3,format=yuv420p10le,${picture}`],
    ...['-c:v', 'libx265', '-preset', 'ultrafast', '-crf', '10', '-x265-params', light, '-tag:v', 'hvc1'],
    ...['-color_primaries', 'bt2020', '-color_trc', 'smpte2084', '-colorspace', 'bt2020nc', source],
  )
  app = await startApp({ devPage: 'editor-window' })
  await (await importFilm(app, source)).click()
  await app.page.waitForSelector('[data-preview-container] video')
})

test('the export dialog proposes an HDR film for HDR footage, which tells how bright that is', async () => {
  const { page } = app
  await pressKeys(page, 'Control+KeyE')
  await page.waitForSelector('[role=dialog] ::-p-text(Helligkeitsumfang)')
  const film = join(folder, 'Film.mp4')
  app.chooseFiles([film])
  await click(page, '[role=dialog] button:last-child::-p-text(Exportieren)')
  await page.waitForSelector('[role=dialog] ::-p-text(Video exportiert)')
  const entries = 'stream=codec_name,pix_fmt,color_transfer,width:frame=pts:frame_side_data'
  const asked = ['-v', 'error', '-select_streams', 'v', '-read_intervals', '%+#1', '-show_entries', entries]
  const facts = execFileSync('ffprobe', [...asked, '-of', 'json', film], { encoding: 'utf8' })
  expect(facts).toMatch(/"max_content": 777,\s*"max_average": 222/)
  expect(JSON.parse(facts).streams[0]).toMatchObject({ codec_name: 'hevc', color_transfer: 'smpte2084' })
  // The clip is enlarged to the size of the film.
  const points = 'format=yuv444p10le,scale=4:1:flags=neighbor'
  const pixels = ffmpeg('-i', film, '-frames:v', '1', '-vf', points, '-f', 'rawvideo', '-')
  const words = [...new Uint16Array(new Uint8Array(pixels).buffer)]
  const [white, orange] = [
    [720, 512, 512],
    [350, 400, 640],
  ] as const
  const expected = [0, 1, 2].flatMap((plane) =>
    [white, white, orange, orange].map((colour) => colour[plane]!),
  )
  expect(Math.max(...words.map((word, i) => Math.abs(word - expected[i]!)))).toBeLessThanOrEqual(8)
})
