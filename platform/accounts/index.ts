export type { Account, AccountStorage } from './records'
export { ACCOUNT_PATHS, createAccountService } from './service'
