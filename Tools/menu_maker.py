#!/usr/bin/env python3
"""Makes from Commands.tsv and Menus.txt what the program needs of them:

    CommandRows.inc    the rows of the command table, for CommandTable.cpp
    CommandFunctions.inc  the declarations of the functions that run commands
    MenuTitles.xml     the titles, as a source for the resource maker
    Menus.xml          the menu bars and keys, read by every workspace

    menu_maker.py Commands.tsv Menus.txt FOLDER
"""
import pathlib
import re
import sys
from xml.sax.saxutils import escape, quoteattr


HELP_LISTS = 1000  # the help of a title in list 128 stands in list 1128, under the same number


class Command:
    def __init__(self, line):
        self.guid, number, self.function, body, self.rule, title, *help = line.split('\t')
        self.number = 7777 if number == '-' else int(number)
        self.does_something = body != 'nothing'
        self.needs_place = body == '-' and title != '-'
        self.place, _, self.title = title.partition(' ')
        self.help = help[0] if help else ''


class Menu:
    def __init__(self, guid=''):
        self.guid = guid
        self.children = []


class Source:
    """A text file whose lines can be complained about."""

    def __init__(self, path):
        self.path, self.number = path, 0

    def lines(self):
        for self.number, line in enumerate(pathlib.Path(self.path).read_text(encoding='utf-8').splitlines(), 1):
            if line.strip() and not line.startswith('#'):
                yield line

    def check(self, condition, message):
        if not condition:
            sys.exit(f'{self.path}:{self.number}: {message}')


def read_commands(path):
    source = Source(path)
    commands, by_name, guids = [], {}, set()
    for line in source.lines():
        source.check(line.count('\t') in (5, 6), 'six columns are wanted, or seven with a help')
        command = Command(line)
        source.check(command.guid not in guids, 'this GUID is taken')
        guids.add(command.guid)
        commands.append(command)
        name, copies = command.function, 1
        while name in by_name:
            copies += 1
            name = f'{command.function}#{copies}'
        by_name[name] = command
    return commands, by_name


class Menus:
    """The tree of menus, with the commands' keys and all titles that belong to no command."""

    def __init__(self, path, commands):
        self.titles = []  # GUID, place, text
        self.bars, self.tables, self.keys, self.listed = [], {}, {}, []
        self.separator, self.placed = '', set()
        source = Source(path)
        open_menus = []  # indent, menu or list that takes what stands deeper
        table = None
        for line in source.lines():
            indent, text = len(line) - len(line.lstrip()), line.strip()
            while open_menus and open_menus[-1][0] >= indent:
                open_menus.pop()
            if indent == 0 and not text.startswith('menu '):
                open_menus = []
            word, *rest = text.split()
            if word in ('bar', 'keys', 'lists'):
                section = Menu(rest[0] if word == 'bar' else '')
                if word == 'bar':
                    self.bars.append(section)
                elif word == 'lists':
                    self.listed = section.children
                if word != 'lists':
                    table = self.tables.setdefault(rest[-1], [])
                    table.append(section)
                open_menus = [(-1, section)]
                continue
            parent = open_menus[-1][1] if open_menus else None
            match = re.fullmatch(r'(menu|item|line) (.*) = (\d+\.\d+) (\S{36})', text)
            if match:
                kind, title, place, guid = match.groups()
                self.titles.append((guid, place, title))
                if kind == 'line':
                    self.separator = guid
                    continue
                menu = Menu(guid)
                parent.children.append(menu if kind == 'menu' else guid)
                open_menus.append((indent, menu))
            elif text == '-':
                parent.children.append('-')
            else:
                source.check(word in commands, f'there is no command {word}')
                command = commands[word]
                parent.children.append(command)
                self.placed.add(command.guid)
                if rest:
                    source.check(command.guid not in self.keys, 'the keys of this command stand further up')
                    self.keys[command.guid] = re.split(r'(?<!\+),', rest[0])  # the comma is a key too


def tidy(menu):
    """Drops what leads nowhere: commands that do nothing, menus that had only such, and lines without neighbours."""
    filled_later = not menu.children
    kept = []
    for child in menu.children:
        if isinstance(child, Command) and not child.does_something:
            continue
        if isinstance(child, Menu) and not tidy(child):
            continue
        if child == '-' and (not kept or kept[-1] == '-'):
            continue
        kept.append(child)
    if kept and kept[-1] == '-':
        kept.pop()
    menu.children = kept
    return filled_later or bool(kept)


def guid_of(child, separator):
    return separator if child == '-' else child if isinstance(child, str) else child.guid


def key_xml(key):
    *modifiers, name = re.split(r'\+(?!$)', key)
    attributes = ''.join(f' {dict(Ctrl="cmd", Alt="alt", Shift="shift")[m]}="true"' for m in modifiers)
    return f'<key{attributes}>{escape(name if len(name) > 1 else name.lower())}</key>'


def menu_file(menus):
    lines = ['<?xml version="1.0" encoding="UTF-8"?>', '<menus>']
    items, bars = {}, []

    def add(menu):
        for child in menu.children:
            guid = guid_of(child, menus.separator)
            items.setdefault(guid, guid if isinstance(child, Menu) else '')
            if isinstance(child, Menu):
                bars.append(child)
                add(child)

    for bar in menus.bars:
        bars.append(bar)
        add(bar)
    for sections in menus.tables.values():
        for section in sections:
            if not section.guid:  # keys without a bar
                add(section)
    add(type('Lists', (), {'children': menus.listed}))

    for guid, bar in items.items():
        flyout = f' flyoutBarRef="{bar}"' if bar else ''
        lines.append(f'  <itemData guid="{guid}"{flyout}/>')
    for bar in bars:
        lines.append(f'  <commandBarData guid="{bar.guid}">')
        lines += [f'    <item guidRef="{guid_of(child, menus.separator)}"/>' for child in bar.children]
        lines.append('  </commandBarData>')

    # The user's own keys take the place of the last table, so the main one comes last.
    for table, sections in reversed(menus.tables.items()):
        lines.append(f'  <table tableID="{table}">')
        taken = {}

        def bind(menu):
            for child in menu.children:
                if isinstance(child, Menu):
                    bind(child)
                    continue
                guid = guid_of(child, menus.separator)
                for key in menus.keys.get(guid, []):
                    if taken.setdefault(key, child).guid != guid:
                        sys.exit(f'{sys.argv[2]}: {key} is the key of two commands: '
                                 f'{taken[key].function} and {child.function}')
                    lines.append(f'    <keySequence itemRef="{guid}">{key_xml(key)}</keySequence>')

        for section in sections:
            bind(section)
        lines.append('  </table>')
    return lines + ['</menus>']


def title_file(titles, helps):
    lists = {}
    for _, place, text in titles + helps:
        number, index = map(int, place.split('.'))
        if lists.setdefault(number, {}).setdefault(index, text) != text:
            sys.exit(f'two titles stand at {place}')
    lines = ['<resources>']
    for number in sorted(lists):
        use = 'menu titles' if number < HELP_LISTS else 'what commands do; the lists of their titles stand this much lower'
        lines.append(f'  <strings id="{number}" sparse="yes" use="{use}">')
        lines += [f'    <string n="{index}">{escape(text)}</string>' for index, text in sorted(lists[number].items())]
        lines.append('  </strings>')
    return lines + ['</resources>']


def main():
    commands, by_name = read_commands(sys.argv[1])
    folder = pathlib.Path(sys.argv[3])
    folder.mkdir(parents=True, exist_ok=True)

    menus = Menus(sys.argv[2], by_name)
    for command in commands:
        if command.needs_place and command.guid not in menus.placed:
            sys.exit(f'{sys.argv[2]}: {command.function} has no place here')
    for bar in menus.bars:
        tidy(bar)
    titles = [(c.guid, c.place, c.title) for c in commands if c.title] + menus.titles

    helps = [(c.guid, str(HELP_LISTS + int(c.place.split('.')[0])) + '.' + c.place.split('.')[1], c.help) for c in commands if c.help]

    functions = sorted({c.function for c in commands if c.does_something and '::' not in c.function})
    rows = []
    for c in commands:
        function = c.function if c.does_something else 'CMDNothing'
        rows.append(f'ROW("{c.guid}", {c.number}, {function}, "{c.rule}")')
    rows += [f'TITLE("{guid}", {place.replace(".", ", ")})' for guid, place, _ in titles]

    outputs = {
        'CommandRows.inc': rows,
        'CommandFunctions.inc': [f'void {name}(const CMDParams&);' for name in functions],
        'MenuTitles.xml': title_file(titles, helps),
        'Menus.xml': menu_file(menus),
    }
    for name, lines in outputs.items():
        text = '\n'.join(lines) + '\n'
        path = folder / name
        if not path.exists() or path.read_text(encoding='utf-8') != text:
            path.write_text(text, encoding='utf-8')


if __name__ == '__main__':
    main()
