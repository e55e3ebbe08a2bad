import { stat } from 'node:fs/promises'
import { getOrMake } from '@/common/basics'
import { filePathOf } from '@/common/media/address'

/** Size and time of each file that a text names: another picture may lie under the same name. */
export function createFileStamps() {
  const stamps = new Map<string, Promise<string>>()
  const stampOf = (path: string) =>
    stat(path).then(
      ({ size, mtimeMs }) => `${size} ${mtimeMs}`,
      () => 'gone',
    )
  return async (text: string) => {
    const addresses = new Set(text.match(/local-media:\/\/[^"\\]+/g))
    const found = [...addresses].map((address) => {
      const path = filePathOf(address)
      return getOrMake(stamps, path, () => stampOf(path))
    })
    return (await Promise.all(found)).join()
  }
}
