import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';

/** 0 where it can't be read. */
export const wakeIdOf = (event: JsonObject): number => parseInteger(textForm(event.wake_id).trim()) ?? 0;
