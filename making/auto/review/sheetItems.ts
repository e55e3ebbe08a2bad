/*
 * Builds the cards on which a user judges the drawn sheets of a film: one for each entity of the
 * storyboard, in its order, and a last one for things that were left out. Pictures, voice sample,
 * failure and change mark are looked up in the run by entity id, and absent ones simply leave
 * their key out.
 */
import { toLocalMediaUrl } from '@/common/media'
import type { ReviewItem, ReviewMedium } from '@/making/chat/messages'
import type { Entity, EntityKind } from '@/making/script'
import type { AutoVideoManifest } from '../records'
import { REVIEW_VIEW_LABELS } from '../sheets/views'

const SUBTITLE = 240
const KINDS: Readonly<Record<EntityKind, NonNullable<ReviewItem['kind']>>> = {
  character: 'character',
  object: 'object',
  environment: 'place',
}

const SHEET = 'sheet:'
/**
 * Undoes the prefix: "sheet:anna" gives "anna". An id without it comes back as it is, so the card
 * for missing things keeps its own id.
 */
export const entityOfItem = (itemId: string): string =>
  itemId.startsWith(SHEET) ? itemId.slice(SHEET.length) : itemId

function picturesOf({ references }: AutoVideoManifest, id: string): ReviewMedium[] {
  const pack = references.packs[id] ?? {}
  const labels: Readonly<Record<string, string>> = REVIEW_VIEW_LABELS
  // One whole sheet takes the place of all single views, which are listed only when there is none.
  const shown = pack.sheet
    ? [{ ...pack.sheet, label: 'Bogen', wide: true }]
    : Object.entries(pack).map(([view, picture]) => ({ ...picture, label: labels[view] ?? view }))
  return shown.flatMap(({ path, label, ...more }) => {
    // A picture without a usable URL is dropped, so a card can end up with no images, and with the
    // text for that, although its pack exists.
    const url = toLocalMediaUrl(path)
    return url ? [{ url, label, ...('wide' in more && { wide: true }) }] : []
  })
}

function sheetItem({ id, kind, name, descriptor }: Entity, run: AutoVideoManifest): ReviewItem {
  const { sheetFailures, voicePreviews, changedSheets } = run
  const images = picturesOf(run, id)
  const sample = voicePreviews?.[id]
  const failure = sheetFailures?.[id]
  return {
    id: SHEET + id,
    kind: KINDS[kind],
    title: name,
    subtitle: descriptor.slice(0, SUBTITLE),
    images,
    deletable: true,
    ...(images.length === 0 && {
      text: `Nicht gezeichnet${failure ? ` — ${failure}` : ''}. Markieren zeichnet ihn neu.`,
    }),
    ...(sample?.url && { audio: { url: sample.url, label: `${sample.label}: „${sample.text}“` } }),
    ...(changedSheets?.includes(id) && { changed: true }),
  }
}

/**
 * Carries no prefix, because the code that reads the answer compares the raw item id with it.
 */
export const MISSING_ITEM = 'missing'

/** Everybody, everything and every place of a film as it was drawn, and room for what is missing. */
export const sheetItems = (run: AutoVideoManifest): ReviewItem[] => [
  ...run.storyboard!.entities.map((entity) => sheetItem(entity, run)),
  {
    id: MISSING_ITEM,
    kind: 'note',
    title: 'Fehlt etwas?',
    text: 'Fehlt eine Figur, ein Gegenstand oder ein Ort aus der Vorlage? Markiere dieses Feld und schreib, was fehlt — es bekommt einen eigenen Bogen.',
  },
]
