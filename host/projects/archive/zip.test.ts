import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ZipWriter } from './zip'

test('an archive is whole although its disk takes only parts of what is written', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zip-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const [source, target] = [join(folder, 'film'), join(folder, 'film.zip')]
  writeFileSync(source, 'picture after picture '.repeat(100))
  const some = await open(source)
  const write = some.write as (...order: unknown[]) => unknown
  const parts = vi.spyOn(Object.getPrototypeOf(some), 'write')
  parts.mockImplementation(function (this: typeof some, data, from, length, at) {
    return write.call(this, data, from, Math.ceil((length as number) / 2), at)
  })
  onTestFinished(() => parts.mockRestore())
  await some.close()

  const zip = await ZipWriter.create(target)
  await zip.addFile('film', source)
  await zip.finish()
  expect(execFileSync('python3', ['-m', 'zipfile', '-t', target], { encoding: 'utf8' })).toBe(
    'Done testing\n',
  )
})

test('other programs find umlauts in the names of an archive, and may change what they unpack', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zip-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const [source, target] = [join(folder, 'film'), join(folder, 'film.zip')]
  writeFileSync(source, 'film')
  const zip = await ZipWriter.create(target)
  await zip.addFolder('Käse')
  await zip.addFile('Käse/groß – 1.txt', source)
  await zip.finish()
  execFileSync('unzip', ['-q', target, '-d', folder])
  const unpacked = statSync(join(folder, 'Käse/groß – 1.txt'))
  expect([unpacked.size, unpacked.mode & 0o600]).toEqual([4, 0o600])
})
