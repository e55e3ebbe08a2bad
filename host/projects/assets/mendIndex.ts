/*
 * Turns a parsed index of unknown condition into one whose records have usable fields. Each record
 * is mended as a copy, so the given value stays unchanged and can be compared with the result to
 * tell whether anything had to be mended.
 */
import { basename } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@/common/basics'
import { mediaKindOf } from '@/common/media'
import type { AssetIndex, AssetRecord } from '@/common/project'

/**
 * An empty string or another type becomes null in these fields; a key that is missing stays
 * missing.
 */
const TEXTS = [
  'original_path',
  'local_path',
  'proxy_path',
  'display_path',
  'codec',
  'audio_codec',
  'resolution',
  'checksum',
]
const NUMBERS = ['duration', 'width', 'height', 'fps', 'bitrate', 'size', 'display_width', 'display_height']
const KINDS = new Set(['video', 'audio', 'image'])

const STORAGES = new Set(['internal', 'external'])

const textOf = (value: unknown) => (typeof value === 'string' && value !== '' ? value : null)

/** A record that nothing stumbles over, or null for what is none. */
function mendRecord(uuid: string, record: unknown): AssetRecord | null {
  if (!isRecord(record)) return null
  // The key in the index wins over an id that the record itself states.
  const mended: Record<string, unknown> = { ...record, uuid }
  for (const key of TEXTS) if (key in record) mended[key] = textOf(record[key])
  // Number.isFinite converts nothing, so the text "12" becomes null just as NaN does.
  for (const key of NUMBERS) if (key in record && !Number.isFinite(record[key])) mended[key] = null
  const file = textOf(record.local_path) ?? textOf(record.original_path)
  if (!KINDS.has(record.type as string)) mended.type = (file && mediaKindOf(file)) || 'video'
  // Asks the mended path: an empty local_path is null by now and makes the medium external.
  if (!STORAGES.has(record.storage as string)) mended.storage = mended.local_path ? 'internal' : 'external'
  if (!textOf(record.filename)) mended.filename = basename(file ?? uuid)
  if ('traits' in record && !isRecord(record.traits)) mended.traits = null
  return mended as AssetRecord
}

/** Null for what is no index; `isWhole` tells that nothing had to be mended. */
export function mendIndex(value: unknown): { index: AssetIndex; isWhole: boolean } | null {
  if (!isRecord(value) || !isRecord(value.assets)) return null
  const { assets } = value
  const records = Object.entries(assets).map(([uuid, record]) => [uuid, mendRecord(uuid, record)] as const)
  // Entries that are no records drop out here, while the rest of the index survives.
  const sound = records.filter(([, record]) => record !== null)
  return {
    index: {
      ...value,
      version: String(value.version ?? '1.0.0'),
      assets: Object.fromEntries(sound),
    } as AssetIndex,
    isWhole: records.every(([uuid, record]) => isDeepStrictEqual(record, assets[uuid])),
  }
}
