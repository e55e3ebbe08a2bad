import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { inOneThread } from '../oneThread'
import { startServer } from '../server'
import videos from './videos.json' with { type: 'json' }

const FPS = 25

const run = promisify(execFile)
const ffmpeg = async (...args: string[]): Promise<Buffer> => {
  const options = { encoding: 'buffer', maxBuffer: 1024 ** 3 } as const
  return (await run('ffmpeg', ['-v', 'error', ...inOneThread(args)], options)).stdout
}

/** Ten bars, the lowest bit on the left: read back from any size. */
const bars = (first: number, step = 1) =>
  `geq=lum='255*mod(floor((${first}+N*${step})/pow(2,floor(X*10/W))),2)':cb=128:cr=128`

const film = (seconds: number) =>
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=size=320x180:rate=${FPS},${bars(0)}`, '-t', String(seconds)],
    ...['-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-f', 'mp4', '-movflags', 'empty_moov', '-'],
  )

/** Twenty small frames, one of each second. */
const sheet = (number: number) =>
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=size=160x90:rate=1,${bars(number * 20 * FPS, FPS)},tile=5x4`],
    ...['-frames:v', '1', '-f', 'mjpeg', '-'],
  )

/** The number that a frame of one of its films carries. */
export async function frameNumber(path: string, seconds: number): Promise<number> {
  const gray = await ffmpeg(
    ...['-ss', String(seconds), '-i', path, '-frames:v', '1'],
    ...['-vf', 'scale=10:1:flags=area,format=gray', '-f', 'rawvideo', '-'],
  )
  return gray.reduce((number, level, bit) => number + (level > 127 ? 2 ** bit : 0), 0)
}

/** A video site with pages, a film that a link names itself, and the program that loads from it. */
export async function startVideoSite() {
  const asked: string[] = []
  const server = await startServer(async (request, response) => {
    const { pathname } = new URL(request.url!, 'http://site')
    asked.push(request.url!)
    const [, folder, , file] = pathname.split('/')
    const send = (type: string, body: Buffer | string) =>
      response.writeHead(200, { 'content-type': type, 'content-length': Buffer.byteLength(body) }).end(body)
    if (pathname === '/watch' || pathname.startsWith('/@')) send('text/html', '<title>Video</title>')
    else if (folder === 'sheets') send('image/jpeg', await sheet(Number.parseInt(file!, 10)))
    else if (folder === 'pictures') send('image/jpeg', await sheet(0))
    else if (folder === 'films') send('video/mp4', await film(8))
    else if (pathname === '/inside')
      response.writeHead(302, { location: 'http://127.0.0.1:9/secret.mp4' }).end()
    else response.writeHead(404).end()
  })
  return {
    ...server,
    /** Requests that came in. */
    asked,
    videos,
    env: {
      ZQ_LINK_DOWNLOADER: join(import.meta.dirname, 'downloader.py'),
      ZQ_OWN_NETWORK: new URL(server.url).host,
      ZQ_YOUTUBE_HOST: new URL(server.url).host,
      ZQ_VIDEO_FRONTENDS: 'off',
    },
  }
}
