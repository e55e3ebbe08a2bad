import { SOCIAL_PLATFORMS, type SocialPlatform } from '@/host/bridge'
import { cx, PlainButton } from '@/ui/shell/kit'
import { AccountBox } from './AccountBox'
import { RESTART } from './platforms'
import type { Accounts } from './useAccounts'

interface PlatformPickerProps {
  accounts: Accounts
  chosen: SocialPlatform
  disabled: boolean
  onChoose: (platform: SocialPlatform) => void
}

/** Where to post, and as whom; a dot tells whether an account is signed in there. */
export const PlatformPicker = ({ accounts, chosen, disabled, onChoose }: PlatformPickerProps) => (
  <>
    <fieldset className="flex flex-wrap gap-2">
      <legend className="mb-1.5 text-[13px] font-medium text-muted">Plattform</legend>
      {SOCIAL_PLATFORMS.map((platform) => {
        const state = accounts.platforms?.[platform]
        return (
          <PlainButton
            key={platform}
            aria-pressed={platform === chosen}
            disabled={disabled}
            onClick={() => {
              onChoose(platform)
              accounts.clearError()
            }}
            className={cx(
              'flex h-8 items-center gap-2 rounded-full border px-3 text-[13px] disabled:opacity-50',
              platform === chosen ? 'border-accent bg-accent/15 text-accent' : 'border-line hover:bg-text/8',
            )}
          >
            <span
              role="img"
              aria-label={state?.connected ? 'verbunden' : 'nicht verbunden'}
              className={cx('size-2 rounded-full', state?.connected ? 'bg-success' : 'bg-text/25')}
            />
            {state?.label ?? platform}
          </PlainButton>
        )
      })}
    </fieldset>
    {accounts.isMissing && <p className="text-[13px] text-muted">{RESTART}</p>}
    {accounts.platforms && (
      <AccountBox key={chosen} platform={chosen} state={accounts.platforms[chosen]} accounts={accounts} />
    )}
  </>
)
