import { BehaviorSubject } from 'rxjs';

/** The text being written, and the cursor and focus of the field that shows it, where there is one. */
export class ComposerText {
  readonly written = new BehaviorSubject('');
  private field: HTMLTextAreaElement | null = null;
  private wantsFocus = false;

  /** The field's ref. It is away while messages are chosen, and a reply begun there waits for it. */
  readonly attach = (field: HTMLTextAreaElement | null): void => {
    this.field = field;
    field?.setSelectionRange(field.value.length, field.value.length);
    if (field && this.wantsFocus) this.focus();
  };

  get value(): string {
    return this.written.value;
  }

  set(text: string, cursor = text.length): void {
    if (this.field) {
      this.field.value = text;
      this.field.setSelectionRange(cursor, cursor);
    }
    if (text !== this.value) this.written.next(text);
  }

  /** The cursor stays: the next key leads back to it. */
  showTheStart(): void {
    if (this.field) this.field.scrollTop = 0;
  }

  /** In place of the selection. */
  insert(piece: string): void {
    const start = this.field?.selectionStart ?? this.value.length;
    const end = this.field?.selectionEnd ?? start;
    this.set(this.value.slice(0, start) + piece + this.value.slice(end), start + piece.length);
  }

  /** Takes away one code point before the cursor. */
  backspace(): void {
    const cursor = this.field?.selectionStart ?? this.value.length;
    const before = [...this.value.slice(0, cursor)].slice(0, -1).join('');
    this.set(before + this.value.slice(cursor), before.length);
  }

  focus(): void {
    this.wantsFocus = this.field === null;
    this.field?.focus();
  }

  /** From a button that was pressed by a key, and is about to go or to be disabled. */
  takeTheFocusBack(): void {
    if (document.activeElement?.matches('button')) this.focus();
  }

  blur(): void {
    this.wantsFocus = false;
    this.field?.blur();
  }
}
