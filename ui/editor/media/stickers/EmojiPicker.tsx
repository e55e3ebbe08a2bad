/*
 * Offers emoji by category, from the favorites or by last use, and adds a clicked one as a sticker
 * clip at the playhead's edit time. Search words take precedence over the category and go through
 * the emoji of all categories. The two stored lists hold the bare characters, so titles are looked
 * up in the full data again.
 */
import { useEditor } from '@/ui/editor/state'
import { emojiSvgUrl } from '@/ui/shell/fonts'
import { PlainButton, StarButton } from '@/ui/shell/kit'
import { addInSight } from '../inSight'
import { Browser, useLookup } from '../library/Browser'
import { useStoredList } from '../library/storedList'
import { EMOJI, emojiOf } from './emojiData'
import { emojiClip, stickerClipActions } from './place'

/**
 * An emoji that belongs to several categories can stand here more than once; the set in the grid
 * below keeps the React keys unique.
 */
const ALL = Object.values(EMOJI).flatMap(emojiOf)
const CATEGORIES = [
  { id: 'favorites', label: 'Favoriten' },
  { id: 'last-used', label: 'Zuletzt' },
  ...Object.keys(EMOJI).map((label) => ({ id: label, label })),
]

export function EmojiPicker() {
  const editor = useEditor()
  const { search, setSearch, category, setCategory, frame } = useLookup('Emoji', 'Smileys')
  const favorites = useStoredList<string>('emoji_favorites', String)
  const lastUsed = useStoredList<string>('emoji_lastUsed', String)

  // Phones and systems write a sign behind some, which says that they are pictures.
  const wanted = search.replaceAll('\ufe0f', '').trim().toLowerCase()
  // Undefined for an ordinary category, which lets `??` go on to the emoji data, while an empty
  // stored list stays empty. The `!` after it relies on each other category id being a key of
  // `EMOJI`.
  const kept = { favorites: favorites.items, 'last-used': lastUsed.items }[category]
  const ofCategory = kept ?? emojiOf(EMOJI[category]!).map(({ emoji }) => emoji)
  // A typed emoji has to match exactly, words match in part: `art` also finds `heart`. As `wanted`
  // is in lower case, only words in lower case can match.
  const shown = wanted
    ? ALL.filter(({ emoji, words }) => emoji === wanted || words.includes(wanted)).map(({ emoji }) => emoji)
    : ofCategory
  return (
    <Browser
      {...frame}
      categories={CATEGORIES}
      onCategory={(id) => {
        setCategory(id)
        setSearch('')
      }}
      empty={shown.length === 0 && { icon: 'sticker', message: 'Keine Emoji gefunden' }}
    >
      <ul aria-label="Emoji" className="grid grid-cols-[repeat(auto-fill,minmax(44px,1fr))] gap-1">
        {[...new Set(shown)].map((emoji) => (
          <li key={emoji} className="group/tile relative">
            <PlainButton
              title={ALL.find((entry) => entry.emoji === emoji)?.words ?? emoji}
              aria-label={emoji}
              onClick={({ detail }) => {
                // `detail` counts clicks in quick succession, so the second half of a double click
                // adds no second clip. The keyboard reports 0 and passes.
                if (detail > 1) return
                // Else another one would come under the pointer.
                if (shown !== lastUsed.items) lastUsed.use(emoji)
                const time = editor.playhead.getEditTime()
                addInSight(editor, stickerClipActions(editor.getState(), emojiClip(emoji), time))
              }}
              className="block aspect-square w-full rounded-lg p-2 hover:bg-text/8"
            >
              <img
                src={emojiSvgUrl(emoji)}
                alt=""
                loading="lazy"
                draggable={false}
                className="size-full object-contain"
              />
            </PlainButton>
            <StarButton
              isOn={favorites.has(emoji)}
              onToggle={() => favorites.toggle(emoji)}
              on="picture"
              small
            />
          </li>
        ))}
      </ul>
    </Browser>
  )
}
