export type { Account, AccountStorage } from './records'
export { ACCOUNT_PATHS, type AccountService, createAccountService } from './service'
