/*
 * Draws one text style as a card that shows the style's own name set in that style. The style's
 * config feeds three things: the font request, the background tint and the zoomed sample. Clicks
 * go straight back to the parent, which also decides whether the card is marked and whether it can
 * be deleted.
 */
import { useEffect } from 'react'
import { hexToRgba } from '@/common/text'
import { TextSample } from '@/ui/editor/preview'
import { ensureFontsReady } from '@/ui/shell/fonts'
import { cx, PlainButton, SmallIconButton } from '@/ui/shell/kit'
import { ChosenMark } from '../animation/AnimationCard'
import { type TextStyleConfig, type TextStylePreset, textStyleToStyleProps } from './styles'

/**
 * The tighter of two limits sets the zoom. For "Hintergrund" at size 50, height allows 22 / 50 =
 * 0.44, but eleven letters at 0.6 × 50 allow only 118 / 330 ≈ 0.36, so width wins.
 */
const SAMPLE_WIDTH = 118

/** How much smaller than in the film a name fits into its card. */
const sampleZoom = ({ fontSize = 48, letterSpacing = 0 }: TextStyleConfig, name: string): number =>
  Math.min(22 / fontSize, SAMPLE_WIDTH / (name.length * (0.6 * fontSize + letterSpacing)))

interface TextStyleCardProps {
  style: TextStylePreset
  isApplied: boolean
  onApply: () => void
  onDelete?: () => void
}

export function TextStyleCard({ style, isApplied, onApply, onDelete }: TextStyleCardProps) {
  const { name, config } = style
  const { fontFamily, fontWeight } = config
  // Runs again only when family or weight changes. A style without a family requests nothing, and
  // a missing weight counts as 700.
  useEffect(() => {
    if (fontFamily) void ensureFontsReady([fontFamily], [fontWeight ?? 700])
  }, [fontFamily, fontWeight])
  // A glow colour counts only while the glow is on, so a leftover one can't tint the card.
  const tint = hexToRgba((config.glowEnabled && config.glowColor) || config.color || '#ffffff', 0.16)
  return (
    <div className="group/card relative transition-transform hover:scale-105">
      <PlainButton
        title={name}
        aria-pressed={isApplied}
        onClick={onApply}
        className={cx(
          'relative flex aspect-[3/2] w-full items-center justify-center overflow-hidden rounded-lg bg-surface-3 px-1 pb-4',
          isApplied ? 'ring-2 ring-accent' : 'group-hover/card:ring-1 group-hover/card:ring-text/30',
        )}
        style={{ backgroundImage: `radial-gradient(circle at 50% 40%, ${tint}, transparent 70%)` }}
      >
        <span aria-hidden="true" style={{ zoom: sampleZoom(config, name) }}>
          <TextSample props={textStyleToStyleProps(config)} text={name} />
        </span>
        <span className="absolute inset-x-0 bottom-0 truncate bg-scrim px-1.5 text-left text-[11px] leading-4">
          {name}
        </span>
        {isApplied && <ChosenMark />}
      </PlainButton>
      {onDelete && (
        <SmallIconButton
          icon="delete"
          title="Stil löschen"
          onClick={onDelete}
          className="absolute! top-1 right-1 size-6! bg-scrim! opacity-0 focus-visible:opacity-100 group-hover/card:opacity-100"
        />
      )}
    </div>
  )
}
