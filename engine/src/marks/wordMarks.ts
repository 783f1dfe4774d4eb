import type { Commands } from '../protocol'

export function applyWordMarks(_data: Commands['markWords']): void {}

export function clearWordMarks(): void {}
