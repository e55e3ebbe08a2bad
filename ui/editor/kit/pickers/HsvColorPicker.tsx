/*
 * Picks a colour by hue, saturation and brightness, and an opacity where the caller takes one. The
 * `hsv` state is what is drawn; dragging and typing set it and report the hex value at once. The
 * `color` that comes back is taken over only if it differs from what is drawn, which keeps hue and
 * saturation that a hex value can't hold. The areas for dragging share `whileHeld`, which turns
 * the pointer's place into fractions.
 */
import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { clamp } from '@/common/basics'
import { listen, type Spot } from '@/ui/shell/kit'
import { HEX6_PATTERN, parseHexColor } from '../hexColor'
import { NumberField } from '../rows/fields'
import { useHeldStep } from '../useHeldStep'
import { type Hsv, hexToHsv, hsvToHex } from './hsv'

/**
 * Saturation, from 0 to 1, below which a colour counts as grey.
 */
const GREY = 0.01
const SPECTRUM = 'linear-gradient(to right, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00)'
const CHECKER = 'repeating-conic-gradient(#888 0 25%, #ccc 0 50%) 0 0 / 8px 8px'

interface HsvColorPickerProps {
  color?: string | null
  opacity?: number
  onColorChange: (hex: string) => void
  /** Without it the picker has no opacity. */
  onOpacityChange?: (percent: number) => void
  onClose: () => void
}

/** Stands under the control that opened it, as wide as that. */
export function HsvColorPicker(props: HsvColorPickerProps) {
  const { color, opacity = 100, onColorChange, onOpacityChange, onClose } = props
  const root = useRef<HTMLDivElement>(null)
  // Only the value of the first render is kept, from before the effect below moves the focus into
  // the picker. Escape gives the focus back to it.
  const opener = useRef(document.activeElement as HTMLElement | null)
  // What isn't a six-digit hex colour, null included, is shown as white.
  const given = color && HEX6_PATTERN.test(color) ? color.toLowerCase() : '#ffffff'
  const [hsv, setHsv] = useState<Hsv>(() => hexToHsv(given))
  const shown = hsvToHex(hsv.h, hsv.s, hsv.v)
  /** What stands in the field while somebody writes there, letter by letter. */
  const [typed, setTyped] = useState<string | null>(null)

  useEffect(() => {
    setHsv((old) => {
      // Many values share one hex: at brightness 0 each hue and saturation gives black. Converting
      // that back would make the markers jump while somebody drags along the lower edge.
      if (hsvToHex(old.h, old.s, old.v) === given) return old
      const next = hexToHsv(given)
      // A grey has no hue of its own: the chosen one stays.
      return next.s < GREY ? { ...next, h: old.h } : next
    })
  }, [given])

  // Lets the listener below be added once and still call the `onClose` of the latest render.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const press = (event: MouseEvent) => {
      if (!root.current?.contains(event.target as Node)) close()
    }
    return listen(document, { mousedown: press }, true)
  }, [])

  // Its keys, Escape first of all, are meant for it from the start.
  useEffect(() => {
    const picker = root.current!
    // Focusing must not scroll by itself; the next line does that, and no further than needed.
    picker.focus({ preventScroll: true })
    picker.scrollIntoView({ block: 'nearest' })
    // In what floats, nothing scrolls.
    if (picker.getBoundingClientRect().bottom > innerHeight) picker.style.inset = 'auto 0 100%'
  }, [])

  // An empty `partial` reports the colour of this render once more, which `takeBack` relies on.
  const change = (partial: Partial<Hsv>) => {
    const next = { ...hsv, ...partial }
    setHsv(next)
    onColorChange(hsvToHex(next.h, next.s, next.v))
  }
  const hold = useHeldStep()
  /** Calls with the place inside of the element, each from 0 to 1, while the pointer is held. */
  const whileHeld = (apply: (x: number, y: number) => void) => (event: PointerEvent) => {
    // Measured once, at the press: the whole drag is reckoned from this rectangle.
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    // The pointer may leave the element. At 250 pixels from the left of one 200 wide, 1.25 becomes
    // 1.
    const report = ({ clientX, clientY }: Spot) =>
      apply(clamp((clientX - left) / width, 0, 1), clamp((clientY - top) / height, 0, 1))
    // These closures belong to the render in which the pointer went down, so `hsv` and `opacity`
    // still have the values from before the drag, and reporting them undoes it.
    const takeBack = () => {
      change({})
      onOpacityChange?.(opacity)
    }
    hold(event, report, (isGivenUp) => isGivenUp && takeBack())
    // The press itself counts, so a click without any movement sets a value, too.
    report(event)
  }
  const bar = (apply: (x: number) => void, background: string, at: number) => (
    <div
      onPointerDown={whileHeld(apply)}
      className="relative h-3 cursor-pointer touch-none rounded-full"
      style={{ background }}
    >
      <span
        className="pointer-events-none absolute inset-y-0 w-1 -translate-x-1/2 rounded-full border border-surface bg-text"
        style={{ left: `${at * 100}%` }}
      />
    </div>
  )

  return (
    <div
      ref={root}
      role="dialog"
      tabIndex={-1}
      aria-label="Farbe wählen"
      data-owns-keys="Escape Delete Backspace"
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        // Before closing, since the element that has the focus goes away with the picker.
        opener.current?.focus()
        onClose()
      }}
      className="absolute inset-x-0 top-full z-50 mt-1 flex flex-col gap-2.5 rounded-lg border border-line bg-surface-2 p-2.5 shadow-xl outline-none"
    >
      <div
        onPointerDown={whileHeld((x, y) => change({ s: x, v: 1 - y }))}
        className="relative h-35 cursor-crosshair touch-none rounded-md"
        style={{
          background: `linear-gradient(to top, #000, transparent), linear-gradient(to right, #fff, ${hsvToHex(hsv.h, 1, 1)})`,
        }}
      >
        <span
          className="pointer-events-none absolute size-3 -translate-x-1/2 -translate-y-1/2 rounded-full border-2 border-text ring-1 ring-surface"
          style={{ left: `${hsv.s * 100}%`, top: `${(1 - hsv.v) * 100}%` }}
        />
      </div>
      {bar((x) => change({ h: x * 360 }), SPECTRUM, hsv.h / 360)}
      {onOpacityChange &&
        bar(
          (x) => onOpacityChange(Math.round(x * 100)),
          `linear-gradient(to right, transparent, ${shown}), ${CHECKER}`,
          opacity / 100,
        )}
      <div className="flex items-center gap-2 text-muted text-xs">
        <label className="flex flex-1 items-center gap-1.5">
          Hex
          <input
            value={typed ?? shown.toUpperCase()}
            spellCheck={false}
            onBlur={() => setTyped(null)}
            onChange={({ target: { value } }) => {
              // The text stays as it was typed, even if it is no colour yet; leaving the field
              // brings back the hex value of what is shown.
              setTyped(value)
              const hex = parseHexColor(value)
              // Half-written input changes neither the markers nor the caller's colour.
              if (!hex) return
              setHsv(hexToHsv(hex))
              onColorChange(hex)
            }}
            className="h-7 w-20 rounded-md border border-line bg-text/5 px-1.5 font-mono text-[11px] text-text"
          />
        </label>
        {onOpacityChange && (
          <span className="flex items-center gap-1.5">
            Deckkraft
            <NumberField
              min={0}
              max={100}
              value={opacity}
              onChange={(value) => onOpacityChange(clamp(Math.round(value), 0, 100))}
              aria-label="Deckkraft"
              className="w-14 text-text"
            />
          </span>
        )}
      </div>
    </div>
  )
}
