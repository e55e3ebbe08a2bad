import { linkSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import { keepSources } from './outputPath'

test('a film never replaces a file that it is made of, under whatever name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-output-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const source = join(folder, 'Über 100%.mp4')
  const other = join(folder, 'Anders.mp4')
  writeFileSync(source, 'Meer')
  linkSync(source, other)
  const media = [{ path: null, url: toLocalMediaUrl(source) }]
  await expect(keepSources(source, media)).rejects.toThrow('im Film selbst verwendet')
  await expect(keepSources(other, media)).rejects.toThrow('im Film selbst verwendet')
  await keepSources(join(folder, 'Neu.mp4'), media)
})
