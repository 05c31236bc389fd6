/*
 * Builds a notice through `fromJson`, then lays `more` over it.
 */
import { NoticeItemEntity } from './NoticeItemEntity.ts';

export function aNotice(more: Partial<NoticeItemEntity> = {}): NoticeItemEntity {
  return { ...NoticeItemEntity.fromJson({ unique_id: 'notice-1', title: 'Drill' }), ...more };
}
