import type { Commands } from '../protocol'

export function setWordwise(_data: Commands['setWordwise']): void {}

export function applyWordGlosses(_data: Commands['wordGlosses']): void {}
