import { useEffect, useState } from 'react'
import { whyNotLocal } from '@/making/generation'
import { followLocalServer } from '@/ui/ai/backends'
import { Icon } from '@/ui/shell/kit'

/** Why a model on this computer can't work now; nothing when it can. */
export function LocalModelNote({ model }: { model: string }) {
  const [reason, setReason] = useState<string | null>(null)
  useEffect(() => followLocalServer(() => setReason(whyNotLocal(model))), [model])
  return (
    reason && (
      <p role="status" className="flex gap-1.5 px-1 text-warning text-xs">
        <Icon name="warning" size={14} className="mt-px shrink-0" />
        <span className="wrap-anywhere">{reason}</span>
      </p>
    )
  )
}
