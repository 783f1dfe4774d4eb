export { clamp } from '../../engine/src/shared/clamp'
