import { type CSSProperties, useEffect } from 'react'
import { fontFamilyStack } from '@/common/fonts'
import { hexToRgba } from '@/common/text'
import { ensureFontsReady } from '@/ui/shell/fonts'
import { cx, Icon, SmallIconButton } from '@/ui/shell/kit'
import type { TextStyleConfig, TextStylePreset } from './styles'

const SAMPLE_WIDTH = 118

/** The style's own look, in a size at which the name fits into its card. */
function sampleStyle(config: TextStyleConfig, name: string): CSSProperties {
  const { outlineWidth = 0, glowIntensity = 50 } = config
  const half = (value = 0) => Math.round(0.5 * value)
  const strength = glowIntensity / 100
  const shadows = [
    config.shadowEnabled &&
      `${half(config.shadowX)}px ${half(config.shadowY)}px ${half(config.shadowBlur)}px ${hexToRgba(config.shadowColor || '#000000', (config.shadowOpacity ?? 100) / 100)}`,
    config.glowEnabled &&
      `0 0 ${Math.round(8 * strength)}px ${hexToRgba(config.glowColor || '#ffffff', 0.8 * strength)}`,
  ].filter(Boolean)
  const letterSpacing = Math.min(config.letterSpacing ?? 0, 3)
  const fitting = (SAMPLE_WIDTH / name.length - letterSpacing) / 0.6
  return {
    fontFamily: fontFamilyStack(config.fontFamily),
    fontWeight: config.fontWeight,
    fontSize: Math.min(22, Math.max(11, fitting)),
    lineHeight: 1.2,
    letterSpacing,
    color: config.color,
    textTransform: config.textTransform ?? 'none',
    fontStyle: config.fontStyle ?? 'normal',
    ...(outlineWidth > 0 && {
      WebkitTextStroke: `${Math.min(outlineWidth, 4) * 0.6}px ${config.outlineColor || '#000'}`,
      paintOrder: 'stroke fill',
    }),
    ...(shadows.length > 0 && { textShadow: shadows.join(', ') }),
    ...(config.bgBoxEnabled && {
      background: hexToRgba(config.bgBoxColor || '#000000', (config.bgBoxOpacity ?? 80) / 100),
      borderRadius: Math.min(config.bgBoxRadius ?? 8, 6),
      padding: '2px 6px',
    }),
  }
}

interface TextStyleCardProps {
  style: TextStylePreset
  isApplied: boolean
  onApply: () => void
  onDelete?: () => void
}

export function TextStyleCard({ style, isApplied, onApply, onDelete }: TextStyleCardProps) {
  const { name, config } = style
  const { fontFamily, fontWeight } = config
  useEffect(() => {
    if (fontFamily) void ensureFontsReady([fontFamily], [fontWeight ?? 700])
  }, [fontFamily, fontWeight])
  const tint = hexToRgba((config.glowEnabled && config.glowColor) || config.color || '#ffffff', 0.16)
  return (
    <div className="group/card relative transition-transform hover:scale-105">
      <button
        type="button"
        title={name}
        aria-pressed={isApplied}
        onClick={onApply}
        className={cx(
          'relative flex aspect-[3/2] w-full items-center justify-center overflow-hidden rounded-lg bg-surface-3 px-1 pb-4',
          isApplied ? 'ring-2 ring-accent' : 'group-hover/card:ring-1 group-hover/card:ring-text/30',
        )}
        style={{ backgroundImage: `radial-gradient(circle at 50% 40%, ${tint}, transparent 70%)` }}
      >
        <span aria-hidden="true" className="max-w-full truncate" style={sampleStyle(config, name)}>
          {name}
        </span>
        <span className="absolute inset-x-0 bottom-0 truncate bg-scrim px-1.5 text-left text-[11px] leading-4">
          {name}
        </span>
        {isApplied && (
          <span className="absolute top-1 left-1 flex size-4 items-center justify-center rounded-full bg-accent text-on-accent">
            <Icon name="check" size={12} />
          </span>
        )}
      </button>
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
