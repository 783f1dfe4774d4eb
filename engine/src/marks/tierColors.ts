import type { Commands, MarkTheme } from '../protocol'

export function applyTierColors(_data: Commands['markTierColors']): void {}

export function setTierGate(_data: Commands['setTierGate']): boolean {
  return false
}

export function setTierTheme(_theme: MarkTheme): void {}

export function clearTierColors(): void {}

export function applyTierVariants(_data: Commands['tierVariants']): void {}

export function setTierIntent(_isExpected: boolean): void {}
