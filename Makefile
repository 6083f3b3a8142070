BIN := build/release/bin
PREFIX ?= /usr/local
FUZZ_SECONDS ?= 60

build = cmake --preset $(1) --log-level=WARNING && cmake --build build/$(1) $(if $(2),--target $(2))
run-tests = ctest --test-dir build/$(1) --output-on-failure --parallel $$(nproc)

.PHONY: all packages qt train demo dictionary test accuracy bench sanitize fuzz patterns install format

all: packages
	$(call build,release,kestrel)

packages:
	@tools/install-packages tools/packages.txt

qt:
	@tools/install-packages tools/packages-train.txt

train: packages qt
	$(call build,release,kestrel kestrel-train)

demo: all
	$(BIN)/kestrel samples/*.png

dictionary: package = $(shell awk '$$1 == "$(LANGUAGE)" { print $$2 }' data/dictionaries.txt)
dictionary: all
	$(if $(package),,$(error Set LANGUAGE to one of those in data/dictionaries.txt))
	@echo $(package) | tools/install-packages /dev/stdin
	$(call build,release,$(LANGUAGE)Dictionary)

test: packages qt
	tools/check-layers
	tools/check-fonts
	tools/format --check
	$(call build,release,all kestrel-train)
	$(call run-tests,release)

accuracy: packages
	$(call build,release,kestrel RenderPages)
	tools/accuracy

bench: packages
	$(call build,release,kestrel-bench)
	$(BIN)/kestrel-bench

sanitize: packages qt
	$(call build,sanitize)
	LSAN_OPTIONS=print_suppressions=0:suppressions=$(CURDIR)/tests/leaks.txt $(call run-tests,sanitize)

fuzz: packages
	@tools/install-packages tools/packages-fuzz.txt
	$(call build,fuzz,fuzzers)
	tools/run-fuzzers build/fuzz/fuzz $(FUZZ_SECONDS)

patterns: packages
	@tools/install-packages tools/packages-patterns.txt
	$(call build,release,kestrel-patterns)
	$(BIN)/kestrel-patterns build
	$(BIN)/kestrel-patterns structure
	$(BIN)/kestrel-patterns build ArabicStore Roots Ideographs Korean
	$(BIN)/kestrel-patterns confusions > data/tables/MeasuredConfusions.txt

install: packages
	cmake --preset release --log-level=WARNING --install-prefix $(PREFIX)
	cmake --build build/release --target kestrel
	test ! -e $(BIN)/kestrel-train || cmake --build build/release --target kestrel-train
	cmake --install build/release

format:
	tools/format
