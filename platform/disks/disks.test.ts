import { execFileSync } from 'node:child_process'
import { closeSync, constants, mkdtempSync, openSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { access, open } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { askDisksInTurn, atDisk } from '.'

// Every Linux has this second disk.
const OTHER = '/dev/shm'
const other = process.platform === 'linux' ? mkdtempSync(join(OTHER, 'zq-disk-')) : ''
const home = mkdtempSync(join(tmpdir(), 'zq-disk-'))
afterAll(() => {
  vi.useRealTimers()
  for (const folder of [other, home]) if (folder) rmSync(folder, { recursive: true })
})

test.runIf(other)('a disk that sleeps holds up nobody else, is asked once, and works again', async () => {
  writeFileSync(join(other, 'Meer.mp4'), '')
  symlinkSync(other, join(home, 'Videos'))
  const linked = join(home, 'Videos/Meer.mp4')
  const here = () => atDisk(home, () => access(home))
  await atDisk(linked, () => access(linked))

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  let wake = () => {}
  let asked = 0
  const ask = () => {
    asked++
    return new Promise<void>((answer) => {
      wake = answer
    })
  }
  const questions = [join(other, 'Meer.mp4'), linked, linked].map((path) => atDisk(path, ask))
  const answers = Promise.allSettled(questions)
  await vi.waitFor(() => expect(asked).toBe(1))
  await here()
  await vi.advanceTimersByTimeAsync(15_000)
  await expect(questions[0]).rejects.toThrow('antwortet nicht')
  await vi.advanceTimersByTimeAsync(15_000)
  const told = (await answers).map((answer) => (answer.status === 'rejected' ? answer.reason.message : ''))
  expect(told).toEqual(Array(3).fill(expect.stringContaining('antwortet nicht')))
  await expect(atDisk(linked, ask)).rejects.toThrow('antwortet nicht')
  await here()
  expect(asked, 'each question keeps a thread').toBe(1)

  wake()
  await vi.waitFor(() => atDisk(linked, () => access(linked)))

  // It wakes up too late for who asked first, and in time for who waits behind.
  const first = atDisk(linked, ask).catch(() => 'zu spät')
  const second = atDisk(linked, () => access(linked).then(() => 'da'))
  await vi.waitFor(() => expect(asked).toBe(2))
  await vi.advanceTimersByTimeAsync(17_000)
  wake()
  expect(await Promise.all([first, second])).toEqual(['zu spät', 'da'])
  await atDisk(homedir(), () => access('/'))
})

test.runIf(other)('many that wait for one disk leave the file threads to everybody else', async () => {
  vi.useRealTimers()
  askDisksInTurn()
  // Whoever opens one waits for somebody who writes into it.
  const pipe = join(other, 'schläft')
  execFileSync('mkfifo', [pipe])
  const waiting = Array.from({ length: 8 }, () => open(pipe).then((file) => file.close()))
  await access(home)
  const writer = openSync(pipe, constants.O_RDWR)
  await Promise.all(waiting)
  closeSync(writer)
})
