// `npm run package`: a folder that starts without npm, and the files of a feed from which packed copies update themselves.
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import {
  chmodSync,
  cpSync,
  createReadStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'

const root = resolve(import.meta.dirname, '..')
const isWindows = process.platform === 'win32'
const FEED_FILES = {
  win32: 'latest.yml',
  linux: 'latest-linux.yml',
  darwin: `latest-mac-${process.arch}.yml`,
}

const IMPORT = /\b(?:from|import)\s*\(?\s*["']((?:@[\w.-]+\/)?[\w.-]+)(?:\/[^"']*)?["']/g

/** The libraries that a built host loads while it runs, with those that they need; all else is built into it. */
function librariesOf(build) {
  const host = join(build, 'host')
  const files = readdirSync(host).filter((name) => name.endsWith('.js'))
  const imports = files.flatMap((name) =>
    [...readFileSync(join(host, name), 'utf8').matchAll(IMPORT)].map(([, library]) => library),
  )
  const { dependencies } = readManifest(root)
  const found = new Set(imports.filter((name) => name in dependencies))
  // What stands in the library's own folder is copied with it.
  for (const name of found)
    for (const needed of Object.keys(readManifest(join(root, 'node_modules', name)).dependencies ?? {}))
      if (!needed.startsWith('@types/') && existsSync(join(root, 'node_modules', needed))) found.add(needed)
  return found
}

const START = `#!/bin/sh
here=$(dirname "$(readlink -f "$0")")
cd "$here"
exec "$here/node" "$here/host/main.js" "$@"
`
// A file manager hands over where this entry lies, so the folder can be moved.
const DESKTOP = `[Desktop Entry]
Type=Application
Name=Zerquill
Comment=Videos schneiden
Exec=sh -c 'exec "$(dirname "$1")/zerquill"' sh %k
Icon=video-x-generic
Categories=AudioVideo;AudioVideoEditing;Video;
Terminal=false
`

const readManifest = (folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
const versionIn = (folder) => readManifest(folder).version

/** Puts a finished build into a folder of its own, with everything that it needs to start. */
export function packApplication({ build, folder, version = versionIn(root), feed }) {
  const app = join(folder, 'zerquill')
  rmSync(app, { recursive: true, force: true })
  mkdirSync(app, { recursive: true })
  cpSync(build, app, { recursive: true })
  cpSync(join(root, 'engines'), join(app, 'engines'), { recursive: true })
  for (const name of librariesOf(build))
    cpSync(join(root, 'node_modules', name), join(app, 'node_modules', name), {
      recursive: true,
      dereference: true,
    })
  cpSync(process.execPath, join(app, isWindows ? 'node.exe' : 'node'))
  writeFileSync(
    join(app, 'package.json'),
    JSON.stringify({ name: 'zerquill', version, type: 'module' }, null, 2),
  )
  if (isWindows)
    writeFileSync(join(app, 'Zerquill.cmd'), '@start "" "%~dp0node.exe" "%~dp0host\\main.js" %*\r\n')
  else {
    for (const [name, text] of [
      ['zerquill', START],
      ['Zerquill.desktop', DESKTOP],
    ]) {
      writeFileSync(join(app, name), text)
      chmodSync(join(app, name), 0o755)
    }
  }
  // Without an address a copy stays as it is.
  if (feed) writeFileSync(join(app, 'app-update.yml'), `provider: generic\nurl: ${feed}\n`)
  return app
}

/** What a server must offer so that packed copies find this version. */
export async function writeFeed({ app, folder, version = versionIn(app) }) {
  const name = `zerquill-${version}-${process.platform}-${process.arch}.zip`
  const archive = join(folder, name)
  rmSync(archive, { force: true })
  const [program, args] = isWindows ? ['tar', ['-acf']] : ['zip', ['-qry']]
  execFileSync(program, [...args, archive, 'zerquill'], { cwd: dirname(app) })
  const hash = createHash('sha512')
  await pipeline(createReadStream(archive), hash)
  const text = `version: ${version}\nfiles:\n  - url: ${name}\n    sha512: ${hash.digest('base64')}\n`
  writeFileSync(join(folder, FEED_FILES[process.platform]), text)
  return archive
}

if (process.argv[1] === import.meta.filename) {
  const { buildAll } = await import('./build.mjs')
  const folder = join(root, 'release')
  const build = join(root, '.cache', 'packed')
  await buildAll(build)
  const app = packApplication({ build, folder, feed: process.env.ZQ_UPDATE_FEED })
  rmSync(build, { recursive: true, force: true })
  const archive = await writeFeed({ app, folder })
  console.log(`\nDouble-click ${join(app, isWindows ? 'Zerquill.cmd' : 'Zerquill.desktop')} to start it.`)
  console.log(`For the update server: ${archive} and ${FEED_FILES[process.platform]} beside it.`)
}
