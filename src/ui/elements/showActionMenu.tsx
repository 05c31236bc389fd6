import { ModalTitle } from '../layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../layout/modals.ts';
import styles from './showActionMenu.module.css';
import type { Glyph } from './symbolInstead.tsx';

export interface MenuAction {
  readonly key?: string;
  readonly icon: Glyph;
  readonly title: string;
  readonly subtitle?: string;
  /** What can't be taken back stands apart. */
  readonly danger?: boolean;
  readonly run: () => unknown;
}

/** A short list of things to do, as a sheet or a dialog. It closes before the chosen one runs, and ends after that. */
export async function showActionMenu(
  actions: readonly (MenuAction | false)[],
  title?: string,
): Promise<void> {
  const chosen = await showAdaptiveModal<MenuAction>(
    (close) => (
      <div className={styles.menu}>
        {title && <ModalTitle className={styles.title}>{title}</ModalTitle>}
        {actions
          .filter((action) => action !== false)
          .map((action) => (
            <div key={action.title} data-danger={action.danger || undefined}>
              <button
                type="button"
                className={styles.entry}
                data-testid={action.key}
                onClick={() => close(action)}
              >
                <action.icon aria-hidden="true" />
                <span>
                  {action.title}
                  {action.subtitle && <small>{action.subtitle}</small>}
                </span>
              </button>
            </div>
          ))}
      </div>
    ),
    { maxWidth: 420, ...(!title && { label: 'More' }) },
  );
  await chosen?.run();
}
