import { alone, cx, IconButton } from '@/ui/shell/kit'

interface StarButtonProps {
  isOn: boolean
  onToggle: () => void
  /** On a picture: seen while the pointer is over its tile, or when it is set. */
  onPicture?: boolean
  title?: string
  /** For tiles that a usual star would cover. */
  small?: boolean
}

export function StarButton({ isOn, onToggle, onPicture, small, title }: StarButtonProps) {
  const label = title ?? (isOn ? 'Aus Favoriten entfernen' : 'Zu Favoriten hinzufügen')
  return (
    <IconButton
      icon="star"
      size="xs"
      iconSize={small ? 11 : 14}
      filled={isOn}
      title={label}
      aria-pressed={isOn}
      onClick={alone(() => onToggle())}
      className={cx(
        isOn && 'text-warning!',
        onPicture && 'absolute! bg-scrim',
        onPicture && (small ? 'top-0 right-0 size-4!' : 'top-1 right-1 size-6!'),
        onPicture && !isOn && 'opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100',
      )}
    />
  )
}
