import { cx, Icon } from '@/ui/shell/kit'
import type { ClipBadge, ClipBadges } from './badges'

const TONES = {
  error: 'bg-error-container text-on-error-container',
  warning: 'bg-warning text-surface',
  accent: 'bg-accent text-on-accent',
}

const Badge = ({ text, icon, title, tone }: ClipBadge) => (
  <span
    title={title}
    className={cx(
      'flex h-3 items-center rounded-sm px-0.5 text-[8px] font-bold',
      tone ? TONES[tone] : 'bg-surface/60 text-text',
    )}
  >
    {icon ? <Icon name={icon} size={10} /> : text}
  </span>
)

interface Props {
  badges: ClipBadges
  /** Keyframes and markers lie along the clip's lower edge. */
  raised: boolean
}

export const BadgeRow = ({ badges, raised }: Props) => (
  <div
    className={cx(
      'pointer-events-none absolute inset-x-0.5 flex justify-between gap-1 overflow-hidden',
      raised ? 'bottom-3.5' : 'bottom-0.5',
    )}
  >
    <span className="pointer-events-auto flex gap-0.5">{badges.left.map(badgeOf)}</span>
    <span className="pointer-events-auto flex gap-0.5">{badges.right.map(badgeOf)}</span>
  </div>
)

const badgeOf = (badge: ClipBadge) => <Badge key={badge.text ?? badge.icon} {...badge} />
