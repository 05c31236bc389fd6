/*
 * Gives a component the turn of a newcomer, and renders it again when that turn changes.
 */
import { useSyncExternalStore } from 'react';
import { follow } from '../../ui/useValue.ts';
import { Doing } from './Doing.ts';
import { type Newcomer, type Turn, turnOf } from './turnOf.ts';

export const useTurnOf = (newcomer: Newcomer): Turn =>
  useSyncExternalStore(followDoing, () => turnOf(newcomer));

/**
 * Stands outside the hook because React subscribes anew whenever it is given another function.
 */
const followDoing = (changed: () => void) => follow(Doing.changes, changed);
