export { type HandlerFamily, registerFamilies } from './families'
