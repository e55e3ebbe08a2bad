import { useState } from 'react'
import { commandLabel, onKeyCap, parseShortcut, printedOn, type ShortcutMap } from '@/ui/settings'
import { cx, PlainButton, SmallButton } from '@/ui/shell/kit'
import { CATEGORY_LOOKS, KEYBOARD_LAYOUT } from './keyboard'

const UNIT = 42
const GAP = 3
const MODIFIERS = [
  [null, 'Ohne'],
  ['ctrl', 'Strg'],
  ['shift', 'Umschalt'],
  ['alt', 'Alt'],
] as const

const categoryOf = (id: string) => id.split('.')[0]!

/** The listed command on each key while a modifier is held; the later of two takes the key. */
export function commandsOnKeys(shortcuts: ShortcutMap, modifier: string | null): Map<string, string> {
  const found = new Map<string, string>()
  for (const [id, value] of Object.entries(shortcuts)) {
    const shortcut = parseShortcut(value)
    if (!shortcut || !CATEGORY_LOOKS[categoryOf(id)]) continue
    const held: readonly string[] = shortcut.modifiers
    if (modifier ? held.includes(modifier) : held.length === 0) found.set(shortcut.key.toLowerCase(), id)
  }
  return found
}

export function KeyboardView({
  shortcuts,
  onPick,
}: {
  shortcuts: ShortcutMap
  onPick: (id: string) => void
}) {
  const [modifier, setModifier] = useState<string | null>(null)
  const [hovered, setHovered] = useState<string | null>(null)
  const onKeys = commandsOnKeys(shortcuts, modifier)
  const colorOf = (id: string) => CATEGORY_LOOKS[categoryOf(id)]?.color
  return (
    <div className="overflow-x-auto">
      <div className="mb-3 flex items-center gap-1 text-muted text-xs">
        Modifizierer:
        {MODIFIERS.map(([id, label]) => (
          <SmallButton
            key={label}
            variant={id === modifier ? 'secondary' : 'ghost'}
            aria-pressed={id === modifier}
            onClick={() => setModifier(id)}
          >
            {label}
          </SmallButton>
        ))}
      </div>
      {KEYBOARD_LAYOUT.map((row, i) => (
        <div key={i} className="mb-[3px] flex gap-[3px]">
          {row.map(({ key, label, width, modifier: own }) => {
            const said = printedOn(key)
            const isLetter = /^[a-z]$/.test(key)
            // Punctuation also counts by its place, letters by what stands on them.
            const id =
              onKeys.get(said.toLowerCase()) ?? (isLetter ? undefined : onKeys.get(key.toLowerCase()))
            const color = id && colorOf(id)
            return (
              <PlainButton
                key={key}
                onMouseEnter={() => setHovered(id ?? null)}
                onMouseLeave={() => setHovered(null)}
                onClick={() => (own ? setModifier(own === modifier ? null : own) : id && onPick(id))}
                style={{
                  width: width * UNIT + (width - 1) * GAP,
                  height: UNIT,
                  ...(color && { background: `${color}40` }),
                }}
                className={cx(
                  'shrink-0 overflow-hidden rounded border px-0.5 text-[11px]',
                  own && own === modifier ? 'border-accent text-accent' : 'border-line',
                )}
              >
                {said === key ? label : onKeyCap(said)}
                {id && <span className="block truncate text-[9px] leading-3">{commandLabel(id)}</span>}
              </PlainButton>
            )
          })}
        </div>
      ))}
      <p className="h-5 pt-1 text-xs" style={{ color: hovered ? colorOf(hovered) : undefined }}>
        {hovered && `${commandLabel(hovered)} · ${hovered}`}
      </p>
      <ul className="mt-2 flex flex-wrap gap-3 text-[11px] text-muted">
        {Object.entries(CATEGORY_LOOKS).map(([id, { color }]) => (
          <li key={id} className="flex items-center gap-1">
            <span className="size-2 rounded-full" style={{ background: color }} />
            {id}
          </li>
        ))}
      </ul>
    </div>
  )
}
