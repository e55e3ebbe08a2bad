import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { allowChosen } from './chosen'
import { movedFolder } from './folders'
import { _resetConfigCache, validatePath } from './validate'

// A home of its own: the real one may lie in a folder that is open to pages.
vi.stubEnv('HOME', '/home/zq-someone')
const home = homedir()
const userData = mkdtempSync(join(tmpdir(), 'zq-paths-'))

beforeAll(() => {
  vi.stubEnv('ZRQ_USER_DATA', userData)
  vi.stubEnv('ZRQ_PROJECTS_ROOT', '')
  _resetConfigCache()
})
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(userData, { recursive: true })
})

const denied = 'Access denied: path outside allowed directories'

test.each([
  [home, home],
  [`${home}/film/../clip.mp4`, `${home}/clip.mp4`],
  ['/run/media/user/Stick/clip.mp4', '/run/media/user/Stick/clip.mp4'],
  ['/mnt', '/mnt'],
  [`${home}2/clip.mp4`, denied],
  [`${home}/../../etc/passwd`, denied],
  ['/mnt2/clip.mp4', denied],
  ['', 'Invalid file path'],
  [7, 'Invalid file path'],
  ['Bilder/privat.jpg', 'Invalid file path'],
])('a page asks for %s', async (path, expected) => {
  if (String(expected).startsWith('/')) expect(await validatePath(path)).toBe(expected)
  else await expect(validatePath(path)).rejects.toThrow(expected)
})

test('the configured projects root is allowed from the next start on', async () => {
  await expect(validatePath('/srv/films/a/clip.mp4')).rejects.toThrow(denied)
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ projectsBasePath: '/srv/films' }))
  await expect(validatePath('/srv/films/a/clip.mp4')).rejects.toThrow(denied)
  _resetConfigCache()
  expect(await validatePath('/srv/films/a/clip.mp4')).toBe('/srv/films/a/clip.mp4')
})

test('keys, accounts and page storage are out of reach, also by another name of their folder', async () => {
  mkdirSync(join(userData, 'cache/frames'), { recursive: true })
  const link = `${userData}-link`
  symlinkSync(userData, link)
  vi.stubEnv('ZRQ_USER_DATA', link)
  const secrets = ['secret.key', 'api-keys.enc.unreadable-1', 'accounts.json.bak', 'browser/Default/Cookies']
  secrets.push('pro-runs/0123456789abcdef.json')
  for (const folder of [userData, link]) {
    for (const name of secrets) await expect(validatePath(join(folder, name)), name).rejects.toThrow(denied)
    for (const name of ['cache/frames/1.jpg', 'cache', 'upload-copies/speech-1', ''])
      expect(await validatePath(join(folder, name))).toBe(join(folder, name))
  }
  rmSync(link)
})

test('a link leads no further than the allowed folders', async () => {
  const outside = mkdtempSync('/var/tmp/zq-outside-')
  const link = join(userData, 'cache/link')
  mkdirSync(join(userData, 'cache'), { recursive: true })
  symlinkSync(outside, link)
  writeFileSync(join(userData, 'secret.key'), 'x')
  symlinkSync(join(userData, 'secret.key'), join(userData, 'cache/key'))
  for (const path of [link, join(link, 'film.mp4'), join(userData, 'cache/key')])
    await expect(validatePath(path), path).rejects.toThrow(denied)
  allowChosen([join(outside, 'film.mp4')])
  vi.resetModules()
  const restarted = await import('./validate')
  expect(await restarted.validatePath(join(outside, 'film.mp4'))).toBe(join(outside, 'film.mp4'))
  await expect(validatePath(join(outside, 'other.mp4'))).rejects.toThrow(denied)
  rmSync(outside, { recursive: true })
})

test('the projects folder is open wherever it leads, and so is a chosen one; what a project links to is not', async () => {
  const disk = mkdtempSync('/var/tmp/zq-disk-')
  const films = join(disk, 'Filme')
  const chosen = join(disk, 'Stick/Reise')
  const root = join(userData, 'cache/Projekte')
  for (const folder of [films, chosen]) mkdirSync(folder, { recursive: true })
  mkdirSync(join(userData, 'cache'), { recursive: true })
  symlinkSync(films, root)
  symlinkSync('/etc', join(chosen, 'media'))
  symlinkSync(chosen, join(films, 'Reise'))
  const open = [join(root, 'Neu'), join(films, 'Neu/project.json')]
  for (const path of open) await expect(validatePath(path), path).rejects.toThrow(denied)
  vi.stubEnv('ZRQ_PROJECTS_ROOT', root)
  _resetConfigCache()
  for (const path of open) expect(await validatePath(path)).toBe(path)

  const film = [join(chosen, 'project.json'), join(root, 'Reise/project.json')]
  for (const path of film) await expect(validatePath(path), path).rejects.toThrow(denied)
  allowChosen([chosen])
  for (const path of film) expect(await validatePath(path)).toBe(path)
  await expect(validatePath(join(chosen, 'media/passwd'))).rejects.toThrow(denied)
  vi.stubEnv('ZRQ_PROJECTS_ROOT', '')
  _resetConfigCache()
  rmSync(disk, { recursive: true })
})

test('whoever chooses the root doesn’t open it for good', async () => {
  const link = join(userData, 'z:')
  symlinkSync('/', link)
  allowChosen(['/', link])
  for (const path of ['/etc/passwd', join(link, 'etc/passwd')])
    await expect(validatePath(path), path).rejects.toThrow(denied)
})

test('folders that the user moved are found', async () => {
  const userDirs = '# comment\nXDG_MUSIC_DIR="$HOME/Musik"\nXDG_VIDEOS_DIR="/disk/Filme"\n'
  expect(movedFolder(userDirs, 'XDG_MUSIC_DIR', '/home/a')).toBe('/home/a/Musik')
  expect(movedFolder(userDirs, 'XDG_VIDEOS_DIR', '/home/a')).toBe('/disk/Filme')
  expect(movedFolder(userDirs, 'XDG_DESKTOP_DIR', '/home/a')).toBeNull()
})
